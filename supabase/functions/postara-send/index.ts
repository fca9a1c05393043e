import { setTimeout as pause } from 'node:timers/promises'
import { z } from 'zod'
import type { Json } from '#lib/database.generated.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { requireBox } from '../_shared/mail/box/mayUse.ts'
import { sendWaiting } from '../_shared/mail/box/sendWaiting.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { type Caller, caller } from '../_shared/rights/caller.ts'

const people = z.array(z.object({ email: z.email().max(320), name: z.string().max(200) })).max(500)

export const body = z.object({
  account_id: z.guid(),
  to: people.default([]),
  cc: people.default([]),
  bcc: people.default([]),
  subject: z.string().max(1000).default(''),
  body_html: z.string().max(6_000_000).default(''),
  attachments: z.array(z.record(z.string(), z.unknown())).max(100).default([]),
  reply_to_thread_id: z.guid().nullish(),
  reply_to_message_id: z.guid().nullish(),
  draft_id: z.guid().nullish(),
  idempotency_key: z.string().min(1).max(200),
  track_open: z.boolean().default(false),
})

/**
 * Sends a letter now and says what became of it: one for each key, whoever asks how often. Of one that waits already, as
 * from the moment when somebody pressed "Send", the key is enough.
 */
export default async function send(request: Request, host: FunctionHost) {
  const person = await caller(request, host)
  const { account_id, draft_id, idempotency_key, ...letter } = await readBody(request, body)
  await requireBox(person, account_id, 'send')
  const waiting = dataOf(
    await person.db
      .from('postara_scheduled_sends')
      .select()
      .match({ account_id, idempotency_key })
      .maybeSingle(),
  )
  const { data: queued, error } = waiting
    ? { data: waiting, error: null }
    : await person.db.rpc('postara_queue', {
        p_account_id: account_id,
        p_key: idempotency_key,
        p_letter: letter as Json,
        ...(draft_id && { p_draft_id: draft_id }),
      })
  if (error) throw databaseRefusal(error)
  if (!queued?.id) throw new Refusal(409, 'not_yours', 'Somebody else has written this letter.')
  const { status, last_error, id } =
    (await sendWaiting(host, account_id, queued.id)) ?? (await whatOthersMade(person, queued.id))
  if (status === 'failed' || status === 'uncertain') {
    const isOpen = status === 'uncertain'
    throw new Refusal(
      isOpen ? 504 : 422,
      status,
      isOpen
        ? 'The mail server took the letter and said nothing. It may have arrived: look before you send it again.'
        : (last_error ?? 'The mail server refused it.'),
    )
  }
  return reply({ id, status, refused: status === 'sent' ? last_error : null })
}

/** Due work may have taken it up in the same moment. Whoever waits for a word of it gets that one's, if it comes soon. */
async function whatOthersMade({ db }: Caller, id: string) {
  for (let tries = 0; ; tries++) {
    const send = dataOf(await db.from('postara_scheduled_sends').select().eq('id', id).single())
    if (send.status !== 'sending' || tries > 40) return send
    await pause(250)
  }
}
