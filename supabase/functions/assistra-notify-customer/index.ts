import { z } from 'zod'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  ticket_id: z.uuid(),
  /** One that didn't arrive; without it, those that had no address to go to. */
  message_id: z.uuid().optional(),
  // Said by the page, and not needed: what leaves is what is stored, in the name of whoever wrote it.
  message_body: z.string().optional(),
  agent_name: z.string().optional(),
})

/** Has the stored public answers of a ticket sent to its customer, as far as that hasn't happened yet. */
export default async function notifyCustomer(request: Request, host: FunctionHost) {
  const { ticket_id, message_id } = await readBody(request, body)
  const { db } = await caller(request, host)
  const answer = { p_ticket_id: ticket_id, p_message_id: message_id }
  const { data: sent, error } = await db.rpc('assistra_notify_customer', answer)
  if (error) throw databaseRefusal(error)
  return reply({ sent })
}
