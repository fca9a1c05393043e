import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { deliverWebhook } from '../_shared/outgoing/deliverWebhook.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  webhookId: z.uuid(),
  event: z.literal('test'),
  payload: z.record(z.string(), z.json()),
})

/** Sends a webhook a sample at once, and says whether it arrived. */
export default async function trigger(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { webhookId, event, payload } = await readBody(request, body)
  // Who may see a webhook is an admin of its workspace.
  const { data: webhook } = await db
    .from('gridmere_webhooks')
    .select('id, workspace_id')
    .eq('id', webhookId)
    .maybeSingle()
  if (!webhook) throw new Refusal(404, 'not_found', 'Webhook not found')

  const service = asService(host)
  const { workspace_id } = webhook
  const added = dataOf(
    await service
      .from('webhook_deliveries')
      .insert({ app: 'gridmere', workspace_id, webhook_id: webhookId, event, payload })
      .select('id')
      .single(),
  )
  const { id } = added
  try {
    await deliverWebhook({ delivery_id: id }, host)
  } catch (error) {
    // A sample isn't sent again by itself.
    await service.from('webhook_deliveries').update({ status: 'failed' }).eq('id', id)
    throw new Refusal(502, 'not_delivered', error instanceof Error ? error.message : String(error))
  }
  return reply({ id })
}
