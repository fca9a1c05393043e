import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { refreshTables } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import type { MailAddress } from '#lib/mail/addresses.ts'
import type { ComposeFile } from '../compose/composeDraft.ts'

/** A whole letter, with the key by which it is known however often it is handed over. */
export interface LetterFields {
  account_id: string
  to: MailAddress[]
  cc: MailAddress[]
  bcc: MailAddress[]
  subject: string
  body_html: string
  attachments: ComposeFile[]
  reply_to_thread_id: string | null
  reply_to_message_id: string | null
  draft_id: string | null
  idempotency_key: string
  track_open: boolean
}

export type ScheduledSend = Row<'postara_scheduled_sends'>

export const sends = defineRecords({
  table: 'postara_scheduled_sends',
  key: 'postara-scheduled-sends',
  scope: 'account_id',
  // The end of the list is what was sent long ago.
  order: [
    ['created_at', 'desc'],
    ['send_at', 'asc'],
  ],
  atMost: 200,
})

/**
 * Gives a letter to the server, from where it leaves also without a window: at a chosen time, or after some seconds in
 * which it can be taken back.
 */
export async function handOver(
  { account_id, idempotency_key, draft_id, ...letter }: LetterFields,
  { later, delay = 0 }: { later?: Date; delay?: number } = {},
): Promise<ScheduledSend> {
  const send = await callDatabase('postara_queue', {
    p_account_id: account_id,
    p_key: idempotency_key,
    p_letter: letter as unknown as Json,
    p_delay: delay,
    ...(later && { p_send_at: later.toISOString(), p_is_scheduled: true }),
    ...(draft_id && { p_draft_id: draft_id }),
  })
  void refreshTables(['postara_scheduled_sends', 'postara_drafts'])
  return send
}

/** Has a letter leave now that waits already, and says what became of it. */
export const sendNow = async ({
  account_id,
  idempotency_key,
}: Pick<ScheduledSend, 'account_id' | 'idempotency_key'>) => {
  try {
    return await callFunction('postara-send', { account_id, idempotency_key })
  } finally {
    void refreshTables([
      'postara_scheduled_sends',
      'postara_threads',
      'postara_messages',
      'postara_drafts',
    ])
  }
}

/** Whether it could still be taken back. */
export const cancelSend = (id: string): Promise<boolean> =>
  write({
    run: () => callDatabase('postara_cancel_send', { p_id: id }),
    changes: ['postara_scheduled_sends'],
  })

export const sendAgain = (id: string) =>
  write({
    run: () => callDatabase('postara_send_again', { p_id: id }),
    changes: ['postara_scheduled_sends'],
  })

/** Files lie in their writer's own folder until the letter has left. */
export async function uploadFile(userId: string, file: File): Promise<ComposeFile> {
  const extension = /\.[a-z0-9]{1,10}$/i.exec(file.name)?.[0] ?? ''
  const path = `${userId}/${crypto.randomUUID()}${extension}`
  const type = file.type || 'application/octet-stream'
  dataOf(
    await supabase.storage.from('postara-attachments').upload(path, file, { contentType: type }),
  )
  return { name: file.name, type, size: file.size, path }
}
