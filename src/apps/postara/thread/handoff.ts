/*
 * Prepares what other apps are given of a mail thread: files that may be contracts, a title, a
 * type and a counterpart for them, a note of where they came from, and the whole thread as a rich
 * document. Detection comes first, since its result carries the `message_id` by which otherSide
 * finds the mail again and the attachment that sourceOf describes. The functions read the thread
 * and return new values without changing it.
 */
import type { ContractDraft } from '#apps/pactora/public.ts'
import { writeAddress } from '#lib/mail/addresses.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import type { MailAttachment, MailThread } from '../records/mail.ts'

export interface DetectedAttachment {
  message_id: string
  attachment: MailAttachment
  kind: 'pdf' | 'document'
  /** How likely it is a contract, from 0 to 100. */
  score: number
}

/**
 * The g flag makes match() return each hit, so that wordScore can count them; without it one hit
 * would come back together with its groups.
 */
const strong =
  /\b(contract|agreement|nda|msa|sow|lease|terms|addendum|amendment)\b|non-?\s?disclosure|statement of work|letter of intent|vertrag/gi
const weak = /\b(sign|signature|signed|countersign|execute|parties|draft|review)\b/gi

/** What the words of a text add to that. */
const wordScore = (text: string) =>
  Math.min(40, 20 * (text.match(strong)?.length ?? 0) + 5 * (text.match(weak)?.length ?? 0))

const kindOf = ({ filename, content_type }: MailAttachment) =>
  /\.pdf$/i.test(filename) || content_type === 'application/pdf'
    ? ('pdf' as const)
    : /\.(docx?|odt)$/i.test(filename) || /word|opendocument\.text/.test(content_type)
      ? ('document' as const)
      : undefined

/** The files of a thread that look like contracts, the likeliest first. */
export function detectContractAttachments({
  subject,
  messages = [],
}: Pick<MailThread, 'subject' | 'messages'>): DetectedAttachment[] {
  const seen = new Set<string>()
  const found: DetectedAttachment[] = []
  for (const message of messages) {
    for (const attachment of message.attachments) {
      const kind = kindOf(attachment)
      // A file that goes along again in a later mail counts once, under the first message that has
      // it.
      const key = `${attachment.storage_path}/${attachment.filename}`
      if (!kind || seen.has(key)) continue
      seen.add(key)
      // Subject, body and file name are scored apart, with at most 40 each. An underscore counts
      // as a letter at a word boundary, so “NDA_signed” would hide its “nda” if it were not turned
      // into a space.
      const words = [
        subject,
        message.body_text ?? '',
        attachment.filename.replace(/[_-]/g, ' '),
      ].map(wordScore)
      // “Mutual NDA.pdf” under the subject “Papers” scores 20 for being a PDF and 20 for “nda”, 40
      // in all. A part reaches the 20 asked for below with one strong word or four weak ones.
      const score = Math.min(
        100,
        words.reduce((sum, part) => sum + part, kind === 'pdf' ? 20 : 15),
      )
      // Any PDF may come with a letter: something has to speak of a contract.
      if (words.some((part) => part >= 20))
        found.push({ message_id: message.id, attachment, kind, score })
    }
  }
  return found.sort((a, b) => b.score - a.score)
}

/**
 * The first row that fits wins, so “Mutual NDA.pdf” in a thread about a lease is an nda. The
 * patterns expect small letters.
 */
const types = [
  [/\bnda\b|non[- ]?disclosure/, 'nda'],
  [/\bmsa\b|master service/, 'msa'],
  [/\bsow\b|statement of work/, 'sow'],
  [/\bloi\b|letter of intent/, 'loi'],
  [/\blease\b/, 'lease'],
  [/\bemployment|offer letter\b/, 'employment'],
  [/\bvendor|supplier\b/, 'vendor'],
] as const

/** What kind of contract a file is, by its name and its thread's subject. */
export const contractTypeFromText = (
  filename: string,
  subject: string,
): NonNullable<ContractDraft['type']> =>
  types.find(([words]) => words.test(`${filename} ${subject}`.toLowerCase()))?.[1] ?? 'custom'

export const contractTitle = (filename: string, subject: string): string =>
  filename.replace(/\.(pdf|docx?)$/i, '').trim() || subject || '(untitled contract)'

/** With whom a file was exchanged: its sender, or whom we sent it to. Others may have answered since. */
export function otherSide(
  { messages = [] }: Pick<MailThread, 'messages'>,
  { message_id }: Pick<DetectedAttachment, 'message_id'>,
) {
  const message = messages.find(({ id }) => id === message_id)
  const [first] = message?.to ?? []
  // An unknown `message_id` leaves both fields undefined, and so does a sent mail with nobody in
  // `to`; the result is then undefined.
  const { email, name } = message?.is_sent
    ? { email: first?.email, name: first?.name }
    : { email: message?.from_email, name: message?.from_name }
  return email ? { email, name: name || email } : undefined
}

/** Where a record of another app came from. */
export const sourceOf = (thread: MailThread, found?: DetectedAttachment) => ({
  postara: {
    source: 'postara',
    thread_id: thread.id,
    account_id: thread.account_id,
    subject: thread.subject,
    snippet: thread.snippet ?? '',
    message_id: found?.message_id ?? '',
    attachment_id: found?.attachment.id ?? '',
    attachment_filename: found?.attachment.filename ?? '',
    attachment_storage_path: found?.attachment.storage_path ?? '',
    imported_at: new Date().toISOString(),
  },
})

/**
 * No node is made of an empty text, so an empty paragraph has an empty content list.
 */
const words = (text: string, isItalic = false): RichNode[] =>
  text ? [{ type: 'text', text, ...(isItalic && { marks: [{ type: 'italic' }] }) }] : []
const paragraph = (text: string, isItalic = false): RichNode => ({
  type: 'paragraph',
  content: words(text, isItalic),
})
const heading = (level: number, text: string): RichNode => ({
  type: 'heading',
  attrs: { level },
  content: words(text),
})

/** A thread written down as a document. */
export function threadToDocument({
  subject,
  snippet,
  participant_emails,
  last_message_at,
  ai_summary,
  messages = [],
}: MailThread): RichDocument {
  // Blank lines part the paragraphs, and single line breaks within one become spaces. A mail
  // without a body still gets one empty paragraph under its heading.
  const mails = messages.flatMap((mail): RichNode[] => [
    heading(
      3,
      `${writeAddress({ email: mail.from_email, name: mail.from_name ?? '' })} — ${mail.sent_at ?? mail.created_at}`,
    ),
    ...(mail.body_text ?? '')
      .split(/\n{2,}/)
      .map((text) => paragraph(text.replace(/\n/g, ' ').trim())),
    ...(mail.attachments.length > 0
      ? [
          {
            type: 'bulletList',
            content: mail.attachments.map(({ filename, content_type, size_bytes }) => ({
              type: 'listItem',
              content: [paragraph(`${filename} (${content_type}, ${size_bytes} bytes)`)],
            })),
          },
        ]
      : []),
  ])
  return {
    type: 'doc',
    content: [
      heading(1, subject || '(no subject)'),
      paragraph(
        `Participants: ${participant_emails.join(', ') || '—'} • Last activity: ${last_message_at ?? ''}`,
        true,
      ),
      ...(ai_summary ? [heading(2, 'Summary'), paragraph(ai_summary)] : []),
      ...(messages.length > 0
        ? [heading(2, 'Messages'), ...mails]
        : [heading(2, 'Preview'), paragraph(snippet ?? '')]),
    ],
  }
}
