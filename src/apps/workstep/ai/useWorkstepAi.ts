import { useCallback } from 'react'
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { readFilled, readList, readNumber, readObject } from '#lib/read.ts'
import { type Priority, priorities } from '#lib/tasks/task.ts'

export interface ParsedTask {
  title: string
  description?: string
  priority?: Priority
  due_date?: string
  estimated_hours?: number
}

interface AskedTask {
  title: string
  description?: string | null
  due_date?: string | null
}

type Request =
  | { action: 'parse'; text: string; today: string }
  | { action: 'decompose' | 'improve_description' | 'suggest_priority'; task: AskedTask }
  | {
      action: 'suggest_next_steps'
      existingTasks: readonly { title: string; is_completed: boolean }[]
      projectContext: string
    }

const readTask = (value: unknown): ParsedTask | null => {
  const { title, description, priority, due_date, estimated_hours } = readObject(value)
  const name = readFilled(title)
  if (!name) return null
  const hours = readNumber(estimated_hours, 0)
  return {
    title: name,
    description: readFilled(description),
    priority: priorities.find((each) => each === priority),
    due_date: readFilled(due_date),
    ...(hours > 0 && { estimated_hours: hours }),
  }
}
const readTasks = (value: unknown) => readList(value).flatMap((each) => readTask(each) ?? [])

/** What a model can do for tasks. `error` says why it did nothing; nobody is told of anything it didn't answer. */
export function useWorkstepAi(workspaceId: string) {
  const { run, isRunning, error, stop } = useAiCall(async (request: Request, signal) => {
    const { result } = await callFunction(
      'workstep-ai',
      { ...request, workspaceId } as never,
      signal,
    )
    return { result: result as unknown }
  })
  const ask = useCallback(async (request: Request) => (await run(request))?.result ?? null, [run])
  return {
    loading: isRunning,
    error,
    stop,
    parseTask: async (text: string, today: string) =>
      readTask(await ask({ action: 'parse', text, today })),
    decomposeTask: async (task: AskedTask) => readTasks(await ask({ action: 'decompose', task })),
    improveDescription: async (task: AskedTask) =>
      readFilled(await ask({ action: 'improve_description', task })) ?? null,
    suggestPriority: async (task: AskedTask) => {
      const answer = await ask({ action: 'suggest_priority', task })
      return priorities.find((each) => each === answer) ?? null
    },
    suggestNextSteps: async (
      existingTasks: readonly { title: string; is_completed: boolean }[],
      projectContext: string,
    ) => readTasks(await ask({ action: 'suggest_next_steps', existingTasks, projectContext })),
  }
}
