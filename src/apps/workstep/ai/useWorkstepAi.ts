/*
 * Sends task questions to the `workstep-ai` function and reads the answers into typed values. Each
 * entry of `operations` pairs a `request`, which builds the body, with a `read`, which accepts
 * whatever comes back and keeps only what it can use. `useWorkstepAi` picks one pair by name, adds
 * the workspace and leaves running, retrying and errors to `useAiCall`.
 */
import { useAiCall } from '#core/ai/useAiCall.ts'
import { callFunction } from '#core/data/functions.ts'
import { readFilled, readList, readNumber, readObject } from '#lib/read.ts'
import { type Priority, priorities } from '#lib/tasks/task.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'

export interface ParsedTask {
  title: string
  description?: string
  priority?: Priority
  due_date?: string
  estimated_hours?: number
}

export interface AskedTask {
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

/**
 * A task without a usable title is no task and gives null. Other fields are simply left open when
 * unusable: a priority that is not in `priorities` becomes undefined, and hours of 0 or less are
 * omitted, so `estimated_hours` is above 0 wherever it is present.
 */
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
/**
 * Drops unreadable items and keeps the rest: of three items with one lacking a title, two remain.
 */
const readTasks = (value: unknown) => readList(value).flatMap((each) => readTask(each) ?? [])

/**
 * Callers may pass a whole task record; only these three fields are sent.
 */
const taskOf = ({ title, description, due_date }: AskedTask) => ({ title, description, due_date })

/** What a model can do for tasks: what it is asked, and what its answer says. */
const operations = {
  parseTask: {
    request: ({ text, today }: { text: string; today: string }): Request => ({
      action: 'parse',
      text,
      today,
    }),
    read: readTask,
  },
  decomposeTask: {
    request: (task: AskedTask): Request => ({ action: 'decompose', task: taskOf(task) }),
    read: readTasks,
  },
  improveDescription: {
    request: (task: AskedTask): Request => ({ action: 'improve_description', task: taskOf(task) }),
    // Null means that the model gave no usable text.
    read: (answer: unknown) => readFilled(answer) ?? null,
  },
  suggestPriority: {
    request: (task: AskedTask): Request => ({ action: 'suggest_priority', task: taskOf(task) }),
    // Only an exact match with a known priority counts.
    read: (answer: unknown) => priorities.find((each) => each === answer) ?? null,
  },
  suggestNextSteps: {
    request: (project: {
      existingTasks: readonly { title: string; is_completed: boolean }[]
      projectContext: string
    }): Request => ({ action: 'suggest_next_steps', ...project }),
    read: readTasks,
  },
} as const

/**
 * Input and answer types follow from `operations`, so a new entry there is typed for callers
 * without further changes.
 */
type Operations = typeof operations
type Asked<Name extends keyof Operations> = Parameters<Operations[Name]['request']>[0]
type Answer<Name extends keyof Operations> = ReturnType<Operations[Name]['read']>

/** Has a model do one of these, in the way of all calls: `onAnswer` hears what it says, whichever try brings it. */
export function useWorkstepAi<Name extends keyof Operations, More extends Asked<Name>>(
  name: Name,
  onAnswer?: (answer: Answer<Name>, asked: More) => void,
) {
  const { workspaceId } = useWorkstepApp()
  return useAiCall(async (asked: More, signal) => {
    // TypeScript cannot tie `request` to `asked` while `name` is still generic, hence the casts;
    // the signature of the hook is what holds callers to the right pair.
    const { request, read } = operations[name]
    // The workspace comes last, so no field of the request can replace it.
    const body = { ...request(asked as never), workspaceId }
    const { result } = await callFunction('workstep-ai', body as never, signal)
    return read(result) as Answer<Name>
  }, onAnswer)
}
