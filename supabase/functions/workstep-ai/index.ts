import { z } from 'zod'
import { priorities } from '#lib/tasks/task.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const task = z.object({
  title: z.string().max(1000),
  description: z.string().max(100_000).nullish(),
  due_date: z.string().max(30).nullish(),
})
const place = { workspaceId: z.uuid() }

export const body = z.discriminatedUnion('action', [
  z.object({
    ...place,
    action: z.literal('parse'),
    text: z.string().trim().min(1).max(5000),
    today: z.iso.date(),
  }),
  z.object({ ...place, action: z.literal('decompose'), task }),
  z.object({ ...place, action: z.literal('improve_description'), task }),
  z.object({ ...place, action: z.literal('suggest_priority'), task }),
  z.object({
    ...place,
    action: z.literal('suggest_next_steps'),
    existingTasks: z.array(z.object({ title: z.string(), is_completed: z.boolean() })),
    projectContext: z.string(),
  }),
])

// Many models write null where there is nothing to say.
const title = z.string().trim().min(1).max(300)
const hours = z.number().positive().max(1000)
const steps = z.array(z.object({ title, estimated_hours: hours.nullish() })).max(12)

const jobs = {
  parse: {
    task: 'Turn what the person typed into one task. Take the day, the priority and the estimate only from what is written; days are relative to "today". Leave out what isn’t said.',
    answer: z.object({
      result: z.object({
        title,
        description: z.string().max(5000).nullish(),
        priority: z.enum(priorities).nullish(),
        due_date: z.iso.date().nullish(),
        estimated_hours: hours.nullish(),
      }),
    }),
  },
  decompose: {
    task: 'Break the task into three to eight steps that somebody can do one after the other, each with an estimate in hours.',
    answer: z.object({ result: steps }),
  },
  improve_description: {
    task: 'Write the task’s description anew: what is to be done, and by what one sees that it is done. Keep every fact, invent none, and stay short. Plain text without Markdown.',
    answer: z.object({ result: z.string().trim().min(1).max(10_000) }),
  },
  suggest_priority: {
    task: 'Say how urgent the task is, going only by what is given.',
    answer: z.object({ result: z.enum(priorities) }),
  },
  suggest_next_steps: {
    task: 'Suggest three to six tasks that this project needs next and doesn’t have yet.',
    answer: z.object({ result: steps }),
  },
} as const

/** Works on tasks: reads one from a text, breaks one into steps, words it, ranks it, or says what comes next. */
export default async function workOnTasks(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, action, ...given } = await readBody(request, body)
  await requireWorkspaceRole(person, workspaceId, 'editor')
  const { task, answer } = jobs[action]
  const { result } = await askModel<{ result: unknown }>(host, {
    payer: { userId: person.user.id, app: 'workstep', workspaceId },
    task: `You help people with their tasks at work. ${task} Write in the language of what is given.`,
    // A text that is written anew is read whole, or the rest of it would be lost.
    ...(action === 'improve_description' ? { input: [JSON.stringify(given)] } : { records: given }),
    answer,
    signal: request.signal,
  })
  return reply({ result })
}
