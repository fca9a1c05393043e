import { createHash } from 'node:crypto'
import PostalMime, { type Attachment, type Email } from 'postal-mime'
import { splitMail } from '#lib/support/splitMail.ts'
import type { ReceivedMail } from './mailbox.ts'
import { storable } from './storable.ts'
import { writtenText } from './writtenText.ts'

export interface MailedFile {
  name: string
  content: Uint8Array
}

export type ReadMail = Awaited<ReturnType<typeof readMail>>

/** What somebody wrote as plain text: nothing of its markup reaches those who read it. */
export async function readMail({ source, isCut }: Pick<ReceivedMail, 'source' | 'isCut'>) {
  const mail = await PostalMime.parse(source, { forceRfc822Attachments: true })
  const clean = (text: string | undefined) => storable(text).trim()
  const whole = storable(writtenText(mail).trim(), 200_000)
  const { text, earlier } = splitMail(whole)
  const address = clean(mail.from?.address)
  const id = clean(mail.messageId)
  const files = mail.attachments.filter(isFile).slice(0, 50).map(fileOf)
  const subject = clean(mail.subject)
  return {
    // One that is longer than a line may be can't be stored whole, and must not pass for another one.
    mail_id: id && id.length <= 500 ? id : digestOf(id || source),
    // Some programs give all their mails one id. What comes again on another way says the same.
    digest: digestOf(
      JSON.stringify([
        address.toLowerCase(),
        mail.date,
        ...[subject, whole].map((said) => said.replace(/\s+/g, ' ').trim()),
        ...files.map(({ content }) => digestOf(content)),
      ]),
    ),
    // Without an address nobody can be answered, but nothing is lost.
    email: /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(address) ? address : undefined,
    name: clean(mail.from?.name) || address || 'Unknown sender',
    subject,
    text: isCut ? `${text}\n\n(This mail was too long to be read whole.)` : text,
    earlier,
    is_automatic: isAutomatic(mail),
    files,
  }
}

export const digestOf = (content: string | Uint8Array): string =>
  createHash('sha256').update(content).digest('hex')

/** As RFC 3834 has it, and what older programs write instead. */
function isAutomatic({ headers }: Email): boolean {
  const value = (name: string) =>
    headers
      .find(({ key }) => key === name)
      ?.value.trim()
      .toLowerCase()
  const submitted = value('auto-submitted')
  return (
    (submitted !== undefined && submitted !== 'no') ||
    ['bulk', 'junk', 'list', 'auto_reply'].includes(value('precedence') ?? '') ||
    value('x-autoreply') !== undefined ||
    value('x-autorespond') !== undefined
  )
}

const sizeOf = ({ content }: Attachment) =>
  typeof content === 'string' ? content.length : content.byteLength

/** Not the small pictures of a signature. */
const isFile = (part: Attachment) => part.disposition === 'attachment' || sizeOf(part) > 20_000

const fileOf = ({ filename, content, mimeType }: Attachment): MailedFile => ({
  name: storable(filename) || (mimeType === 'message/rfc822' ? 'mail.eml' : 'file'),
  content:
    typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content),
})
