import { z } from 'zod'
import { type WritingAction, writingActions } from '#lib/documents/writingActions.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { namesStay } from '../_shared/ai/service.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const actions = Object.keys(writingActions) as [WritingAction, ...WritingAction[]]

export const body = z
  .object({
    workspaceId: z.uuid(),
    action: z.enum(actions).optional(),
    /** In the writer's own words, in place of an action. */
    instruction: z.string().trim().max(2000).optional(),
    text: z.string().max(40_000),
  })
  .refine(({ action, instruction }) => action || instruction, 'Say what to do with the text.')

const tasks: Record<WritingAction, string> = {
  improve: 'Improve the text: clearer, tighter and more fluent, with the same meaning and tone.',
  correct: 'Correct spelling, grammar and punctuation. Change nothing else.',
  shorten: 'Shorten the text to about half. Keep every fact, figure, condition and name.',
  expand: 'Develop the text with what follows from it. Add no facts that it doesn’t hold.',
  simplify: 'Say the same in short sentences and plain words.',
  formal: 'Give the text the tone of formal business correspondence.',
  friendly: 'Make the text warmer and more personal, and keep it professional.',
  summarize: 'Summarize the text in a few sentences or points, the most important first.',
  continue:
    'Continue the text where it ends, in its tone, by one or two paragraphs. Repeat nothing.',
}

/** Works on a passage of a document for the person who writes it. */
export default async function write(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { workspaceId, action, instruction, text } = await readBody(request, body)
  // A guest is here for single companies, and spends nothing of the workspace's.
  await requireWorkspaceRole(person, workspaceId)
  const wanted = action ? tasks[action] : 'Do with the text what the writer asks for.'
  const answer = await askModel(host, {
    payer: { userId: person.user.id, app: 'scrivana', workspaceId },
    task: `You help to write a business document. ${wanted} Answer in the language of the text, in Markdown, with the new text alone. ${namesStay}`,
    input: [...(instruction ? [`The writer asks: ${instruction}`] : []), `The text:\n${text}`],
    answer: z.object({ text: z.string().min(1) }),
    signal: request.signal,
  })
  return reply(answer)
}
