/*
 * Delivers one pending webhook event by a signed POST and records the outcome with its status and
 * duration. An unsuccessful answer and a failed request both become an error text, which decides
 * whether the delivery stays pending and is returned to the caller.
 */
import { readObject } from '#lib/read.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import { outgoingFetch } from '../../outgoing/outgoingFetch.ts'
import { signBody } from '../../outgoing/signBody.ts'

/** As often as the queue tries. */
const mostAttempts = 8

/** Tells a mailbox's webhook what happened, and writes down how that went. Gives the reason where it failed. */
export async function tellWebhook(
  host: FunctionHost,
  deliveryId: string,
): Promise<string | undefined> {
  const db = asService(host)
  const delivery = dataOf(
    await db
      .from('postara_deliveries')
      .select('*, postara_webhooks (target_url, signing_secret, is_enabled)')
      .match({ id: deliveryId, status: 'pending' })
      .maybeSingle(),
  )
  // Undefined also comes back where the delivery is gone or no longer pending, so it doesn't prove
  // that something was sent.
  if (!delivery) return undefined
  const {
    id,
    event_type,
    created_at,
    account_id,
    payload,
    attempts,
    postara_webhooks: hook,
  } = delivery
  // Serialized once, because the signature has to cover exactly the text that is sent.
  const body = JSON.stringify({ id, event: event_type, created_at, account_id, data: payload })
  const start = performance.now()
  const { status, error } = await outgoingFetch(host, hook.target_url, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'user-agent': 'Sharewick-Webhooks',
      'x-webhook-signature': signBody(hook.signing_secret, body),
    },
    body,
    timeLimit: 10_000,
    sizeLimit: 100_000,
  }).then(
    (response) => ({
      status: response.status,
      error: response.ok ? undefined : `The address answered ${response.status}.`,
    }),
    (reason: Error) => ({ status: undefined, error: reason.message }),
  )
  // The count excludes this attempt: with 6 before it a failure stays pending, with 7 it is final.
  // A test is never tried again.
  const isLast = attempts + 1 >= mostAttempts || readObject(payload).test === true
  dataOf(
    await db.rpc('postara_note_delivery', {
      p_id: id,
      p_status: !error ? 'delivered' : isLast ? 'failed' : 'pending',
      p_http_status: status ?? (null as never),
      p_error: error ?? (null as never),
      p_latency: Math.round(performance.now() - start),
    }),
  )
  return error
}
