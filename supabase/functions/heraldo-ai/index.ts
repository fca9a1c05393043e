import { z } from 'zod'
import { draftForm } from '#lib/marketing/readDraft.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { streamAnswer } from '../_shared/ai/streamAnswer.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const line = z.string().trim().min(1).max(300)

const tasks = {
  subjects: {
    task: 'Suggest five subject lines for this newsletter, in its own language. Each says what is inside in at most 50 characters, without shouting, and promises nothing that the text does not hold.',
    answer: z.object({ subjects: z.array(line).min(1).max(8) }),
  },
  insights: {
    task: 'These are the figures of a company’s newsletters. Say in two to six points what stands out and what to do next time. Go by the figures alone, name the campaign that you mean, and make nothing of differences that chance explains.',
    answer: z.object({
      insights: z
        .array(
          z.object({
            type: z.enum(['anomaly', 'recommendation', 'trend', 'optimization']),
            severity: z.enum(['info', 'warning', 'success']),
            title: line,
            text: z.string().trim().min(1).max(600),
          }),
        )
        .min(1)
        .max(8),
    }),
  },
} as const

const draftTask = `Write a short newsletter from these notes, in their language: a heading, two to four paragraphs in plain words, and the label of one button where there is something to do. Use {{first_name}} for the reader’s name. Invent no facts, prices or dates: leave out what the notes don’t say. ${draftForm}`

export const body = z.object({
  workspace_id: z.uuid(),
  task: z.enum(['subjects', 'draft', 'insights']),
  text: z.string().trim().min(1).max(200_000),
})

/** Helps to write a newsletter and to learn from the last ones, on the budget of whoever asks. */
export default async function heraldoAi(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspace_id, task, text } = await readBody(request, body)
  await requireWorkspaceRole(person, workspace_id, 'editor')
  const payer = { userId: person.user.id, app: 'heraldo', workspaceId: workspace_id } as const
  // It is read while it is written.
  if (task === 'draft') {
    return streamAnswer(request, host, { payer, task: draftTask, input: text })
  }
  const asked = { payer, records: { text }, signal: request.signal }
  if (task === 'subjects')
    return reply({ result: await askModel(host, { ...tasks.subjects, ...asked }) })
  return reply({ result: await askModel(host, { ...tasks.insights, ...asked }) })
}
