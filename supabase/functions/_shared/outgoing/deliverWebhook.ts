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
  const { app, event, created_at, workspace_id, payload: data, attempts, webhook } = opened
  const { url, secret, headers, is_active, enabled } = readObject(webhook)
  const note = async (change: { status?: string; status_code?: number; error: string | null }) => {
    const delivered_at = change.status === 'delivered' ? new Date().toISOString() : null
    dataOf(
      await db
        .from('webhook_deliveries')
        .update({ ...change, delivered_at })
        .eq('id', id),
    )
  }
  if (!(is_active ?? enabled) && event !== 'test') {
    return note({ status: 'failed', error: 'The webhook is switched off.' })
  }

  const body = JSON.stringify({ id, app, event, created_at, workspace_id, data })
  const key = readFilled(secret)
  const own = Object.entries(readObject(headers)).map(([name, value]) => [name, String(value)])
  const answer = await outgoingFetch(host, readText(url, ''), {
    method: 'POST',
    headers: {
      ...Object.fromEntries(own),
      'content-type': 'application/json',
      'user-agent': 'Sharewick-Webhooks',
      ...(key && { 'x-webhook-signature': signBody(key, body) }),
    },
    body,
    timeLimit: 10_000,
    sizeLimit: 100_000,
  }).then(
    ({ status }) => ({
      status_code: status,
      error: status >= 200 && status < 300 ? null : `The address answered ${status}.`,
    }),
    (reason: Error) => ({ error: reason.message }),
  )
  if (!answer.error) return note({ ...answer, status: 'delivered' })
  const isLast = readNumber(attempts, 1) >= mostAttempts
  await note({ ...answer, ...(isLast && { status: 'failed' }) })
  if (!isLast) throw new Error(answer.error)
}
