import type { Json } from '#lib/database.generated.ts'
import { isObject, readFilled, readNumber, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from './outgoingFetch.ts'
import { signBody } from './signBody.ts'

/** As often as the queue tries, within about 18 hours. */
const mostAttempts = 8

/**
 * Tells a webhook's address what happened, and writes down how that went. Any answer from 200 to 299 counts
 * as received; otherwise it throws, and the queue tries again. Receivers know a repeated message by its id.
 */
export async function deliverWebhook(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const id = readText(readObject(payload).delivery_id, '')
  const opened = dataOf(await db.rpc('open_delivery', { p_id: id }))
  if (!isObject(opened)) return
  const { app, event, created_at, workspace_id, payload: data, attempts } = opened
  const { webhook_id, webhook } = opened
  const { url, secret, headers, is_active, enabled } = readObject(webhook)
  const note = async (change: {
    status?: string
    status_code?: number
    error: string | null
    answer?: string
  }) => {
    const delivered_at = change.status === 'delivered' ? new Date().toISOString() : null
    dataOf(
      await db
        .from('webhook_deliveries')
        .update({ ...change, delivered_at })
        .eq('id', id),
    )
  }
  const isSample = event === 'test' || readObject(data).test === true
  if (!(is_active ?? enabled) && !isSample) {
    return note({ status: 'failed', error: 'The webhook is switched off.' })
  }

  const body = JSON.stringify({ id, app, event, created_at, workspace_id, data })
  const key = readFilled(secret)
  const own = Object.entries(readObject(headers)).map(([name, value]) => [name, String(value)])
  const plainHeaders = { 'content-type': 'application/json', 'user-agent': 'Sharewick-Webhooks' }
  const start = performance.now()
  const answer = await outgoingFetch(host, readText(url, ''), {
    method: 'POST',
    headers: {
      ...Object.fromEntries(own),
      ...plainHeaders,
      ...(key && { 'x-webhook-signature': signBody(key, body) }),
    },
    body,
    timeLimit: 10_000,
    sizeLimit: 100_000,
  }).then(
    async (response) => ({
      status_code: response.status,
      error: response.ok ? null : `The address answered ${response.status}.`,
      text: await response.text().catch(() => null),
    }),
    (reason: Error) => ({ error: reason.message, text: null }),
  )
  const { text, ...told } = answer
  // Its beginning says enough to whoever looks for a mistake.
  const outcome = { ...told, ...(text && { answer: text.replaceAll('\0', '').slice(0, 500) }) }
  const status = 'status_code' in outcome ? outcome.status_code : null
  const isLast = readNumber(attempts, 1) >= mostAttempts
  // For the apps that keep a log. What only the receiver should know, such as its own headers, stays out of it.
  const p_attempt = {
    request_url: url,
    request_headers: plainHeaders,
    request_body: JSON.parse(body),
    response_status: status,
    response_body: text?.replaceAll('\0', ''),
    response_time_ms: Math.round(performance.now() - start),
    status: !outcome.error ? 'success' : isLast || isSample ? 'failed' : 'retrying',
    error_message: outcome.error && status ? `HTTP ${status}` : outcome.error,
  }
  const logged = await db.rpc('note_attempt', { p_delivery_id: id, p_attempt: p_attempt as Json })
  // What arrived isn't sent again for the log's sake.
  if (logged.error) console.error('A webhook could not be logged:', logged.error)
  if (!outcome.error) return note({ ...outcome, status: 'delivered' })
  if (!status) dataOf(await db.rpc('rest_webhook', { p_webhook_id: readText(webhook_id, '') }))
  await note({ ...outcome, ...(isLast && { status: 'failed' }) })
  if (!isLast) throw new Error(outcome.error)
}
