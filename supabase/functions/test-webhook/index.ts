import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { deliverWebhook } from '../_shared/outgoing/deliverWebhook.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({
  app: z.string().max(50),
  workspace_id: z.uuid(),
  webhook_id: z.uuid(),
  event: z.string().max(100),
  data: z.record(z.string(), z.json()),
})

/** Sends a webhook of any app a sample at once, and says how it went. It isn't sent again by itself. */
export default async function testWebhook(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const asked = await readBody(request, body)
  const { data: delivery_id, error: refused } = await db.rpc('test_webhook', {
    p_app: asked.app,
    p_workspace_id: asked.workspace_id,
    p_webhook_id: asked.webhook_id,
    p_event: asked.event,
    p_data: asked.data,
    p_waits: true,
  })
  if (refused) throw databaseRefusal(refused)
  const start = performance.now()
  const error = await deliverWebhook({ delivery_id }, host).then(
    () => null,
    (reason: Error) => reason.message,
  )
  const elapsed = Math.round(performance.now() - start)
  const service = asService(host)
  if (error)
    dataOf(
      await service.from('webhook_deliveries').update({ status: 'failed' }).eq('id', delivery_id),
    )
  const { status_code } = dataOf(
    await service.from('webhook_deliveries').select('status_code').eq('id', delivery_id).single(),
  )
  return reply({
    status: error ? ('failed' as const) : ('success' as const),
    responseStatus: status_code,
    elapsed,
    errorMessage: error && status_code ? `HTTP ${status_code}` : error,
  })
}
