import { createHash } from 'node:crypto'
import PostalMime, { type Attachment, addressParser, type Email } from 'postal-mime'
import { splitMail } from '#lib/support/splitMail.ts'
import { isAutomatic } from './isAutomatic.ts'
import type { ReceivedMail } from './mailbox.ts'
import { storable } from './storable.ts'
import { writtenText } from './writtenText.ts'

export interface MailedFile {
  name: string
  content: Uint8Array
  /** Its end is missing. */
  isCut: boolean
  /** A small picture among the words: a screenshot, or what stands in each signature. */
  isWithinText: boolean
}

export type ReadMail = Awaited<ReturnType<typeof readMail>>

/**
 * What somebody wrote as plain text: nothing of its markup reaches those who read it. "own" is the address of the
 * mailbox, which is nobody's to be answered.
 */
export async function readMail(
  { source, isCut }: Pick<ReceivedMail, 'source' | 'isCut'>,
  own = '',
) {
  const mail = await PostalMime.parse(source, { forceRfc822Attachments: true })
  const whole = storable(writtenText(mail).trim(), 200_000)
  const subject = clean(mail.subject)
  // What somebody passes on is what they want to be read.
  const { text, earlier } = forwarded.test(subject)
    ? { text: whole, earlier: '' }
    : splitMail(whole)
  const id = clean(mail.messageId)
  const writer = writerOf(mail, own)
  const files = mail.attachments
    .map((part) => fileOf(part, isCut && part === mail.attachments.at(-1)))
    .slice(0, 50)
  return {
    // One that is longer than a line may be can't be stored whole, and must not pass for another one.
    mail_id: id && id.length <= 500 ? id : digestOf(id || source),
    // Some programs give all their mails one id. What comes again on another way says the same.
    digest: digestOf(
      JSON.stringify([
        clean(mail.from?.address).toLowerCase(),
        mail.date,
        ...[subject, whole].map((said) => said.replace(/\s+/g, ' ').trim()),
        ...files.map(({ content }) => digestOf(content)),
      ]),
    ),
    ...writer,
    /** Who got this, too. */
    copied: copiedIn(mail, [own, writer.email ?? '']),
    /** The ids of the mails that this one goes on from, the nearest ones. */
    answered: [
      ...new Set(`${mail.references ?? ''} ${mail.inReplyTo ?? ''}`.match(/<[^<>\s]{1,498}>/g)),
    ].slice(-50),
    subject,
    text:
      isCut || text.length > longest
        ? `${storable(text, longest)}\n\n(This mail was too long to be read whole.)`
        : text,
    earlier,
    is_automatic: isAutomatic((name) => mail.headers.find(({ key }) => key === name)?.value),
    files,
  }
}

/** As many signs of one message are kept. */
const longest = 99_000

const forwarded = /^\s*(?:fwd?|wg|tr|rv|enc|doorst|vb)\s*:/i

const clean = (text: string | undefined) => storable(text).trim()

/**
 * Who is to be answered: forms and groups write in their own name for somebody else. Without an address nobody can be,
 * but nothing is lost.
 */
function writerOf({ from, replyTo = [], headers }: Email, own: string) {
  const original = headers.find(({ key }) => key === 'x-original-from')?.value ?? ''
  const people = [...replyTo, from, ...addressParser(original)].map((each) => ({
    name: clean(each?.name),
    email: clean(each?.address),
  }))
  const email = people.find((each) => isAddress(each.email) && !isSame(each.email, own))?.email
  const named = people.find(({ name, email: its }) => name && (!email || isSame(its, email)))
  return { email, name: named?.name || email || clean(from?.address) || 'Unknown sender' }
}

const isSame = (email: string, other: string) => email.toLowerCase() === other.toLowerCase()

function copiedIn({ to = [], cc = [] }: Email, others: readonly string[]): string[] {
  const addresses = [...to, ...cc]
    .flatMap((each) => each.group ?? each)
    .map(({ address }) => clean(address))
    .filter((email) => isAddress(email) && email.length <= 320)
    .filter((email) => !others.some((other) => isSame(email, other)))
  return [...new Map(addresses.map((email) => [email.toLowerCase(), email])).values()].slice(0, 50)
}

const isAddress = (text: string) => /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(text)

export const digestOf = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex')

const sizeOf = ({ content }: Attachment) =>
  typeof content === 'string' ? content.length : content.byteLength

/** Some programs show any file within the text. */
const isWithinText = (part: Attachment) =>
  part.disposition !== 'attachment' && /^image\//i.test(part.mimeType) && sizeOf(part) <= 20_000

const unnamed: Partial<Record<string, string>> = {
  'message/rfc822': 'mail.eml',
  'text/calendar': 'invitation.ics',
}

function fileOf(part: Attachment, isCut: boolean): MailedFile {
  const { filename, content, mimeType } = part
  const picture = /^image\/([a-z]+)/i.exec(mimeType)?.[1]
  return {
    isCut,
    isWithinText: isWithinText(part),
    name: storable(filename) || (unnamed[mimeType] ?? (picture ? `picture.${picture}` : 'file')),
    content:
      typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content),
  }
}
