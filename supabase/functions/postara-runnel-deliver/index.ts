/*
 * Stores a sample delivery for a webhook and passes its id to tellWebhook, whose answer becomes
 * the reply.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { tellWebhook } from '../_shared/mail/box/tellWebhook.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  webhookId: z.guid(),
  event: z.string().max(100).default('thread.received'),
  triggerKind: z.literal('test').default('test'),
})

/** Sends a sample to a mailbox's webhook and says how that went. */
export default async function testDelivery(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { webhookId, event } = await readBody(request, body)
  // Looked up with the caller's own client: a webhook it doesn't find gives the same 404 as a
  // deleted one.
  const hook = dataOf(
    await person.db.from('postara_webhooks').select('account_id').eq('id', webhookId).maybeSingle(),
  )
  if (!hook) throw new Refusal(404, 'not_found', 'This webhook is gone.')
  // The mailbox comes from the stored webhook and not from the request, so the check covers the
  // very account that the delivery is written to.
  await requireBox(person, hook.account_id, 'own')
  const delivery = dataOf(
    await asService(host)
      .from('postara_deliveries')
      .insert({
        account_id: hook.account_id,
        webhook_id: webhookId,
        event_type: event,
        payload: { test: true, subject: 'This is a test.' },
      })
      .select('id')
      .single(),
  )
  // No error text means that it was delivered.
  const error = await tellWebhook(host, delivery.id)
  return reply({ delivered: !error, error })
}
