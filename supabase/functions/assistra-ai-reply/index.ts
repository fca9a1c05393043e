/*
 * Has a model draft answers to a support ticket and say what it is about. The request only names
 * the ticket: what the model reads comes from the database, the ticket through the caller's own
 * client and the conversation through the service client, once the role is known. Category and
 * sentiment are stored on the ticket, while the suggestions only go back to the page.
 */
import { z } from 'zod'
import { readList } from '#lib/read.ts'
import { askModel } from '../_shared/ai/askModel.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { requireWorkspaceRole } from '../_shared/rights/access.ts'
import { caller } from '../_shared/rights/caller.ts'

const text = z.string().nullish()

/**
 * Of all this only the id of the ticket is used. The rest must still have the right shape, and
 * more than 50 messages are refused.
 */
export const body = z.object({
  ticket: z.object({
    id: z.uuid(),
    ticket_number: z.number(),
    subject: text,
    description: text,
    priority: text,
    channel: text,
    ai_category: text,
    ai_sentiment: text,
  }),
  messages: z
    .array(z.object({ sender_type: text, sender_name: text, body: text, is_internal: z.boolean() }))
    .max(50),
})

/**
 * Each text is trimmed before it is measured, so an answer of mere spaces doesn't pass for a
 * suggestion.
 */
const answer = z.object({
  suggestions: z.array(z.string().trim().min(1).max(3000)).min(1).max(3),
  category: z.string().trim().min(1).max(60),
  sentiment: z.enum(['positive', 'neutral', 'negative']),
})

/**
 * Suggests answers to a customer, and says what the ticket is about. The page also sends notes. A model repeats what it
 * has read, so this reads the conversation itself, as the customer knows it.
 */
export default async function suggestReplies(request: Request, host: FunctionHost) {
  const { ticket } = await readBody(request, body)
  const person = await caller(request, host)
  const stored = dataOf(
    await person.db
      .from('assistra_tickets')
      .select('workspace_id, subject, description, created_by, priority, channel')
      .eq('id', ticket.id)
      .maybeSingle(),
  )
  if (!stored) throw new Refusal(404, 'not_found', 'This ticket is no longer there.')
  // What stays in "about" goes to the model: subject, priority and channel. The description is
  // held apart, since it is added below only for a ticket without a creator.
  const { workspace_id, created_by, description, ...about } = stored
  // The workspace is that of the stored ticket, so nobody can name another one in which they have
  // the role.
  await requireWorkspaceRole(person, workspace_id, 'editor')
  const db = asService(host)
  const conversation = dataOf(
    await db.rpc('assistra_conversation', { p_ticket_id: ticket.id, p_most: 10 }),
  )
  const { suggestions, category, sentiment } = await askModel(host, {
    payer: { userId: person.user.id, app: 'assistra', workspaceId: workspace_id },
    task: 'Suggest up to three different answers to the customer who wrote last, ready to send, in the customer’s language, without a signature. Promise nothing and invent no facts. Say in one or two words what the ticket is about, and how the customer feels.',
    records: {
      ...about,
      // What a colleague typed about a call is theirs, like a note.
      ...(!created_by && { description }),
      conversation: readList(conversation),
    },
    answer,
    signal: request.signal,
  })
  // This comes after the model has answered, so a failed call leaves the former category and
  // sentiment in place.
  dataOf(
    await db
      .from('assistra_tickets')
      .update({ ai_category: category, ai_sentiment: sentiment })
      .eq('id', ticket.id),
  )
  return reply({ suggestions })
}
