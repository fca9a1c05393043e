import { createHash } from 'node:crypto'
import type { FetchMessageObject, FetchQueryObject, MessageStructureObject } from 'imapflow'
import PostalMime, { addressParser, decodeWords } from 'postal-mime'
import { splitMail } from '#lib/support/splitMail.ts'
import { automaticMarks, isAutomatic } from '../isAutomatic.ts'
import { readCharset, withTrueCharset } from '../readCharset.ts'
import { sendersOf } from '../smtp.ts'
import { storable } from '../storable.ts'
import { writtenText } from '../writtenText.ts'
import { nameOf, sortParts } from './mailParts.ts'
import type { Box } from './openBox.ts'

/** So much of a mail is read for its words, in bytes. */
const textLimit = 65_536

/** What is asked of each mail; with its text for those that are read right away. */
export const headQuery: FetchQueryObject = {
  uid: true,
  flags: true,
  internalDate: true,
  size: true,
  envelope: true,
  bodyStructure: true,
  headers: [
    ...automaticMarks,
    'references',
    'list-id',
    'list-post',
    'list-unsubscribe',
    'list-unsubscribe-post',
    'importance',
    'x-priority',
    'x-passed-on',
    // As they came, for where the server couldn't read them.
    'subject',
    'from',
  ],
}
export const textQuery: FetchQueryObject = {
  uid: true,
  source: { maxLength: textLimit },
}

type People = NonNullable<FetchMessageObject['envelope']>['to']

const clean = (text: string | undefined, most = 1000) => storable(text, most).trim()

const isBroken = (text = '') => text.includes('\ufffd')

const peopleOf = (people: People = []) =>
  people
    .map(({ address, name }) => ({ email: clean(address, 320), name: clean(name, 200) }))
    .filter(({ email }) => email.includes('@'))
    .slice(0, 500)

/** A mail as the database keeps it: what stands in its head, and its text where it was read. */
export async function readHead(box: Pick<Box, 'host' | 'account'>, message: FetchMessageObject) {
  const { envelope = {}, flags = new Set(), bodyStructure, internalDate } = message
  const header = headersOf(message.headers)
  const [from] = peopleOf(
    isBroken(envelope.from?.[0]?.name) ? addressParser(header('from')) : envelope.from,
  )
  const came = dateOf(internalDate)
  const id = clean(envelope.messageId, 5000)
  const references = `${header('references')} ${storable(envelope.inReplyTo)}`
  const text = message.source && (await readText(message.source))
  const isList = header('list-unsubscribe') !== '' || /^(bulk|list)$/i.test(header('precedence'))
  const is_automatic = isAutomatic(header)
  return {
    uid: message.uid,
    // Some programs give none. What the head says stands in for it, wherever the mail lies.
    mail_id:
      id && id.length <= 500
        ? id
        : digestOf(id || JSON.stringify([from, envelope.date, envelope.subject, message.size])),
    // The nearest ones. Without its own name, which some list as well.
    answers: [...new Set(references.match(/<[^<>\s]{1,498}>/g))]
      .filter((it) => it !== id)
      .slice(-20),
    subject: clean(isBroken(envelope.subject) ? decodeWords(header('subject')) : envelope.subject),
    from_email: from?.email ?? '',
    from_name: from?.name || null,
    to: peopleOf(envelope.to),
    cc: peopleOf(envelope.cc),
    bcc: peopleOf(envelope.bcc),
    reply_to: peopleOf(envelope.replyTo).filter(({ email }) => email !== from?.email),
    // People set clocks wrong, and senders of advertisements set them ahead.
    sent_at: earlier(dateOf(envelope.date), came)?.toISOString() ?? new Date().toISOString(),
    attachments: bodyStructure ? filesOf(bodyStructure) : [],
    size_bytes: message.size ?? 0,
    is_read: flags.has('\\Seen'),
    is_starred: flags.has('\\Flagged'),
    is_automatic,
    is_urgent: /^high/i.test(header('importance')) || /^[12]\b/.test(header('x-priority')),
    is_forwarded: header('x-passed-on') !== '',
    category: categoryOf({
      isList,
      is_automatic,
      from: from?.email ?? '',
      post: header('list-post'),
    }),
    leave_link: leaveLink(header('list-unsubscribe')),
    ...(text ?? { body_text: null, snippet: null }),
    is_private: isOwnLetter(box, envelope, text?.body_text ?? ''),
  }
}

/**
 * The words of a mail, of which the end may be missing. One that is built to overwhelm its reader, with hundreds of
 * parts in each other, has none: otherwise it would keep all that came after it waiting.
 */
export async function readText(source: Uint8Array) {
  const mail = await PostalMime.parse(withTrueCharset(source), {
    forceRfc822Attachments: true,
  }).catch(() => ({}))
  const body_text = storable(writtenText(mail).trim() || unpartedText(source), 100_000)
  const { text } = splitMail(body_text)
  // Without the signature, unless there is nothing else.
  const [own = ''] = text.split(/^-- ?$/m)
  const snippet = (own.trim() ? own : text)
    .replace(/^>.*$/gm, '')
    .replace(/\((?:mailto|tel|javascript):[^\s()]*\)|\(?https?:\/\/\S+/gi, '')
    .replace(/\s+/g, ' ')
    .trim()
  return { body_text, snippet: storable(snippet, 200) }
}

/** The words of a mail that says what stands between its parts, and has that nowhere: something on its way has damaged it. */
function unpartedText(source: Uint8Array): string {
  const [head = '', ...rest] = readCharset(source).split(/\r?\n\r?\n/)
  const [, quoted, plain] = /\bboundary\s*=\s*(?:"([^"]+)"|([^\s;]+))/i.exec(head) ?? []
  const mark = quoted ?? plain
  const body = rest.join('\n\n')
  return mark && !body.includes(`--${mark}`) ? body.trim() : ''
}

/**
 * The suite's own letters hold codes and links with which their reader signs in, signs, or sets a new password. They
 * are for the mailbox's owner alone, whoever else looks after it. Some have them sent from the very mailbox: what goes
 * from there to others is what people write.
 */
export function isOwnLetter(
  { host, account }: Pick<Box, 'host' | 'account'>,
  { from = [], to = [] }: NonNullable<FetchMessageObject['envelope']>,
  text: string,
): boolean {
  const isOf = (people: People = [], address = '') =>
    people.some((each) => each.address?.toLowerCase() === address.toLowerCase())
  const isOurs = sendersOf(host.env).some((sender) => isOf(from, sender))
  if (isOurs && (!isOf(from, account.address) || isOf(to, account.address))) return true
  return ['SUPABASE_URL', 'PAGE_URL'].some((name) => {
    const place = host.env(name)
    return place?.startsWith('http') && text.includes(place)
  })
}

const digestOf = (text: string) => createHash('sha256').update(text).digest('hex')

/** None from before there was mail: the database holds no year 0, and whoever writes that can't stop all other mail. */
const dateOf = (value: Date | string | undefined): Date | undefined => {
  const date = new Date(value ?? '')
  return date.getTime() > 0 ? date : undefined
}

const earlier = (written: Date | undefined, came: Date | undefined) =>
  written && came && written > came ? came : (written ?? came)

function headersOf(headers: Uint8Array | undefined) {
  const lines = storable(readCharset(headers ?? new Uint8Array()))
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
  const values = new Map(
    lines.map((line) => {
      const end = line.indexOf(':')
      return [line.slice(0, end).toLowerCase(), line.slice(end + 1).trim()]
    }),
  )
  return (name: string) => values.get(name) ?? ''
}

interface Sorted {
  isList: boolean
  is_automatic: boolean
  from: string
  post: string
}

/** Lists that people write to, advertisements, and what programs say; what people write has none. */
function categoryOf({ isList, is_automatic, from, post }: Sorted) {
  if (/mailto:/i.test(post)) return 'forums'
  if (isList) return 'promotions'
  return is_automatic || /^(no-?reply|notifications?|alerts?)[@+._-]/i.test(from) ? 'updates' : null
}

/** Only a page, which people open themselves: nothing is written to strangers unasked. */
const leaveLink = (header: string): string | null => {
  const link = /<(https:\/\/[^<>\s]{1,2000})>/i.exec(header)?.[1]
  return link && URL.canParse(link) ? link : null
}

export const filesOf = (structure: MessageStructureObject) =>
  sortParts(structure)
    .files.slice(0, 100)
    .map((part) => ({
      id: part.part ?? '1',
      filename: nameOf(part),
      content_type: clean(part.type, 200).toLowerCase(),
      // Its transfer encoding makes it a third longer.
      size_bytes: Math.round((part.size ?? 0) * (part.encoding === 'base64' ? 0.73 : 1)),
    }))
