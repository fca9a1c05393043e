import type { Row } from '#core/data/client.ts'
import { type MailAddress, readAddresses } from '#lib/mail/addresses.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'

/** A connected mailbox; the scope of every other mail row. */
export type MailAccount = Row<'postara_accounts'>

export interface MailAttachment {
  /** Its part of the mail. */
  id: string
  message_id: string
  filename: string
  content_type: string
  size_bytes: number
  /** Empty: the file lies with its mail at the provider, and comes when somebody opens it. */
  storage_path: string
  created_at: string
  /** How the mail's own text names it, for a picture within. */
  content_id?: string
}

/** One mail of a thread. */
export interface MailMessage
  extends Omit<
    Row<'postara_messages'>,
    'to' | 'cc' | 'bcc' | 'reply_to' | 'attachments' | 'words' | 'mail_key'
  > {
  to: MailAddress[]
  cc: MailAddress[]
  bcc: MailAddress[]
  reply_to: MailAddress[]
  attachments: MailAttachment[]
  /** Comes when somebody opens the mail; shown only after `cleanMail`. */
  body_html: string | null
}

/** One conversation of one mailbox. */
export interface MailThread extends Row<'postara_threads'> {
  /** The oldest first; only where a read loads them. */
  messages?: MailMessage[]
  /** Spam and deleted mails that say they belong to it. */
  asides?: MailMessage[]
}

export const messageColumns =
  'id, account_id, thread_id, seq, mail_id, answers, subject, from_email, from_name, to, cc, bcc, reply_to, people, sent_at, created_at, snippet, body_text, attachments, size_bytes, is_read, is_starred, is_sent, is_automatic, is_urgent, is_forwarded, is_private, box, box_before, category, leave_link, gone_at'

export function readMessage(row: Omit<Row<'postara_messages'>, 'words' | 'mail_key'>): MailMessage {
  return {
    ...row,
    to: readAddresses(row.to),
    cc: readAddresses(row.cc),
    bcc: readAddresses(row.bcc),
    reply_to: readAddresses(row.reply_to),
    body_html: null,
    attachments: readList(row.attachments)
      .filter(isObject)
      .map((file) => ({
        id: readText(file.id, ''),
        message_id: row.id,
        filename: readText(file.filename, '') || 'file',
        content_type: readText(file.content_type, ''),
        size_bytes: readNumber(file.size_bytes, 0),
        storage_path: '',
        created_at: row.created_at,
        content_id: readText(file.content_id, '') || undefined,
      })),
  }
}
