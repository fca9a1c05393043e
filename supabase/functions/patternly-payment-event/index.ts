import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { readBody } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

const text = z.string().max(300).nullish()

export const body = z.object({
  /** From a page of ours. */
  purchase_id: text,
  /** From the payment service: the session, payment, charge, refund or dispute that changed. */
  data: z
    .object({ object: z.object({ id: text, client_reference_id: text, payment_intent: text }) })
    .optional(),
})

/**
 * Takes the payment service's messages, and those of a page whose buyer has come back. They only say that there may be
 * something new about a sale: what that is, the service itself is asked. So a forged, doubled or late one does no harm.
 */
export default openToOutsiders(async (request, host) => {
  const { purchase_id, data } = await readBody(request, body)
  const { id, client_reference_id, payment_intent } = data?.object ?? {}
  const purchase = purchase_id || client_reference_id || ''
  const payment = payment_intent || id || ''
  const db = asService(host)
  const rows = db.from('patternly_purchases').select('id').not('session_id', 'is', null)
  const found = dataOf(
    await (/^[\da-f-]{36}$/i.test(purchase)
      ? rows.eq('id', purchase)
      : rows.eq('payment_id', payment)
    )
      .limit(1)
      .maybeSingle(),
  )
  if (found) dataOf(await db.rpc('wake_patternly_sale', { p_id: found.id }))
  return reply({ received: true })
})
