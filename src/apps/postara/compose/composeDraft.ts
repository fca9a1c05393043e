import type { Row } from '#core/data/client.ts'
import { type MailAddress, readAddresses, writeAddress } from '#lib/mail/addresses.ts'
import { isObject, readList, readNumber, readOneOf, readText } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import type { MailMessage, MailThread } from '../records/mail.ts'

export const composeModes = ['new', 'reply', 'reply_all', 'forward'] as const
export type ComposeMode = (typeof composeModes)[number]

/** A file that goes along: one that was uploaded, or one that came with another mail. */
export interface ComposeFile {
  name: string
  type: string
  size: number
  path?: string
  message_id?: string
  part?: string
}

/** The state of one compose window. */
export interface ComposeDraft {
  mode: ComposeMode
  to: MailAddress[]
  cc: MailAddress[]
  bcc: MailAddress[]
  subject: string
  /** As the editor holds it. */
  body: string
  attachments: ComposeFile[]
  replyToThreadId?: string
  replyToMessageId?: string
  signatureId?: string
  scheduledFor?: Date
  trackOpen?: boolean
  /** When the server kept it as it stands here. */
  savedAt?: string
}

export const blankDraft = (mode: ComposeMode = 'new'): ComposeDraft => ({
  mode,
  to: [],
  cc: [],
  bcc: [],
  subject: '',
  body: '',
  attachments: [],
})

/** Nothing that anybody would miss. */
export const isBlankDraft = ({ to, cc, bcc, subject, body, attachments }: ComposeDraft): boolean =>
  to.length + cc.length + bcc.length + attachments.length === 0 &&
  !subject.trim() &&
  !textOfHtml(body)

export const textOfHtml = (html: string): string =>
  (
    new DOMParser().parseFromString(
      html.replace(/<(br|\/p|\/div|\/li|\/h\d)\b[^>]*>/gi, '$&\n'),
      'text/html',
    ).body.textContent ?? ''
  ).trim()

/** A subject as threads have it. */
export const bareSubject = (subject: string): string =>
  subject.replace(/^\s*((re|aw|sv|antw)\s*:\s*)+/i, '')

/** An answer to a thread, or to one of its mails; never to one's own mailboxes. */
export function answerDraft(
  mode: ComposeMode,
  thread: MailThread,
  own: readonly string[],
  answered: MailMessage | undefined = thread.messages?.at(-1),
): ComposeDraft {
  const draft = blankDraft(mode)
  if (mode === 'new') return draft
  // Some go on under another subject. An answer takes that of its mail, or it would bring the old one back.
  const title = (answered && bareSubject(answered.subject)) || thread.subject
  const subject = `${mode === 'forward' ? 'Fwd: ' : 'Re: '}${title}`
  const base = { ...draft, subject, replyToThreadId: thread.id }
  const isOwn = ({ email }: MailAddress) =>
    own.some((each) => each.toLowerCase() === email.toLowerCase())
  if (!answered) {
    const people = thread.participant_emails
      .map((email) => ({ email, name: email.split('@')[0] ?? '' }))
      .filter((person) => !isOwn(person))
    if (mode === 'forward') return base
    return { ...base, to: people.slice(0, 1), cc: mode === 'reply_all' ? people.slice(1) : [] }
  }
  const replied = { ...base, replyToMessageId: answered.id }
  if (mode === 'forward') {
    const attachments = answered.attachments.map(({ id, filename, content_type, size_bytes }) => ({
      name: filename,
      type: content_type,
      size: size_bytes,
      message_id: answered.id,
      part: id,
    }))
    return { ...replied, attachments }
  }
  const from = { email: answered.from_email, name: answered.from_name ?? '' }
  // Whoever answers their own letter writes to the same people again.
  const to = answered.is_sent
    ? answered.to
    : answered.reply_to.length > 0
      ? answered.reply_to
      : [from]
  const known = new Set(to.map(({ email }) => email.toLowerCase()))
  const others = [...(answered.is_sent ? [] : answered.to), ...answered.cc].filter(
    (person) => !isOwn(person) && !known.has(person.email.toLowerCase()),
  )
  return { ...replied, to, cc: mode === 'reply_all' ? others : [] }
}

/**
 * What stands below an answer. It is quoted as text: a picture that counts its readers would count those of the answer,
 * too. What is passed on goes along as it was.
 */
export function quoteOf(
  mode: ComposeMode,
  mail: MailMessage,
  cleaned: string,
  locale = 'en',
): string {
  const from = escapeHtml(writeAddress({ email: mail.from_email, name: mail.from_name ?? '' }))
  const at = mail.sent_at
    ? new Date(mail.sent_at).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' })
    : ''
  if (mode === 'forward') {
    const lines = [
      `From: ${from}`,
      `Date: ${at}`,
      `Subject: ${escapeHtml(mail.subject)}`,
      `To: ${mail.to.map(writeAddress).map(escapeHtml).join(', ')}`,
    ]
    return `<p>---------- Forwarded message ----------<br>${lines.join('<br>')}</p>${cleaned}`
  }
  const text = escapeHtml(mail.body_text ?? textOfHtml(cleaned)).replace(/\r?\n/g, '<br>')
  return `<p>On ${escapeHtml(at)}, ${from} wrote:</p><blockquote>${text}</blockquote>`
}

/**
 * As it stood in the editor: each paragraph runs as its words do, an Arabic one from the right, and a line that was left
 * blank keeps its height.
 */
export const asWritten = (html: string): string =>
  html
    .replace(/<p([^>]*)><\/p>/g, '<p$1><br></p>')
    .replace(/<(p|h[1-6]|li|blockquote)(?=[\s>])(?![^>]*\sdir=)/g, '<$1 dir="auto"')

const signatureStart = '<p>--</p>'
const bare = (html: string) => textOfHtml(html).replace(/\s+/g, '')

/** A letter with another signature. The one before goes, unless somebody has written into it or below. */
export function withSignature(html: string, before: string, next: string): string {
  const at = before ? html.lastIndexOf(signatureStart) : -1
  const isUntouched = at >= 0 && bare(html.slice(at)) === bare(signatureStart + before)
  const own = isUntouched ? html.slice(0, at) : html
  return next ? own + signatureStart + next : own
}

const quoteStart = '<br><div class="quoted">'

/** A whole letter, which can be taken apart again. */
export const joinQuote = (body: string, quote: string): string =>
  quote ? `${body}${quoteStart}${quote}</div>` : body

export function splitQuote(html: string): { body: string; quote: string } {
  const at = html.indexOf(quoteStart)
  if (at < 0) return { body: html, quote: '' }
  return {
    body: html.slice(0, at),
    quote: html.slice(at + quoteStart.length, -'</div>'.length),
  }
}

type DraftRow = Row<'postara_drafts'>

/** A draft as the server keeps it. */
export const draftToRow = (draft: ComposeDraft, accountId: string, id: string) => ({
  id,
  account_id: accountId,
  mode: draft.mode,
  subject: draft.subject,
  body_html: draft.body,
  body_text: textOfHtml(draft.body) || null,
  to_recipients: draft.to as object[] as DraftRow['to_recipients'],
  cc_recipients: draft.cc as object[] as DraftRow['cc_recipients'],
  bcc_recipients: draft.bcc as object[] as DraftRow['bcc_recipients'],
  attachments: draft.attachments as object[] as DraftRow['attachments'],
  reply_to_thread_id: draft.replyToThreadId ?? null,
  reply_to_message_id: draft.replyToMessageId ?? null,
  signature_id: draft.signatureId ?? null,
  scheduled_for: draft.scheduledFor?.toISOString() ?? null,
  alias_email: null,
})

export const readFiles = (value: unknown): ComposeFile[] =>
  readList(value)
    .filter(isObject)
    .map(({ name, type, size, path, message_id, part }) => ({
      name: readText(name, 'file'),
      type: readText(type, ''),
      size: readNumber(size, 0),
      ...(typeof path === 'string' ? { path } : {}),
      ...(typeof message_id === 'string' ? { message_id, part: readText(part, '1') } : {}),
    }))

export const rowToDraft = (row: DraftRow): ComposeDraft => ({
  mode: readOneOf(row.mode, composeModes, 'new'),
  to: readAddresses(row.to_recipients),
  cc: readAddresses(row.cc_recipients),
  bcc: readAddresses(row.bcc_recipients),
  subject: row.subject,
  body: row.body_html,
  attachments: readFiles(row.attachments),
  ...(row.reply_to_thread_id && { replyToThreadId: row.reply_to_thread_id }),
  ...(row.reply_to_message_id && { replyToMessageId: row.reply_to_message_id }),
  ...(row.signature_id && { signatureId: row.signature_id }),
  ...(row.scheduled_for && { scheduledFor: new Date(row.scheduled_for) }),
  savedAt: row.updated_at,
})
