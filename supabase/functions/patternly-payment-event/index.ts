import { readObject, readText } from '#lib/read.ts'
import { asService } from '../_shared/clients.ts'
import { dataOf } from '../_shared/dataOf.ts'
import { openToOutsiders } from '../_shared/outside/openToOutsiders.ts'
import { jsonOf } from '../_shared/readBody.ts'
import { reply } from '../_shared/reply.ts'

/**
 * Takes the payment service's messages, and those of a page whose buyer has come back. They only say that there may be
 * something new about a sale: what that is, the service itself is asked. So a forged, doubled or late one does no harm.
 */
export default openToOutsiders(async (request, host) => {
  const message = readObject(await jsonOf(request))
  const subject = readObject(readObject(message.data).object)
  const purchase = readText(message.purchase_id, readText(subject.client_reference_id, ''))
  const payment = readText(subject.payment_intent, readText(subject.id, ''))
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
