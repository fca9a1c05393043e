import { createHash } from 'node:crypto'
import PostalMime, { type Attachment } from 'postal-mime'
import { splitMail } from '#lib/support/splitMail.ts'
import { isAutomatic } from '../mail/returnedMail.ts'
import { storable } from '../mail/storable.ts'
import { writtenText } from '../mail/writtenText.ts'

export interface MailedFile {
  name: string
  content: Uint8Array
}

/** A customer's mail as plain text: nothing of its markup reaches those who read it. */
export async function readCustomerMail(source: Uint8Array) {
  const mail = await PostalMime.parse(source, { forceRfc822Attachments: true })
  const clean = (text: string | undefined) => storable(text).trim()
  const { text, earlier } = splitMail(storable(writtenText(mail).trim(), 200_000))
  const address = clean(mail.from?.address)
  const id = clean(mail.messageId)
  return {
    // One that is longer than a line may be can't be stored whole, and must not pass for another one.
    mail_id: id && id.length <= 500 ? id : createHash('sha256').update(source).digest('hex'),
    // Without an address nobody can be answered, but nothing is lost.
    email: /^[^\s@,;<>]+@[^\s@,;<>]+$/.test(address) ? address : undefined,
    name: clean(mail.from?.name) || address || 'Unknown sender',
    subject: clean(mail.subject),
    text,
    earlier,
    is_automatic: isAutomatic(mail),
    files: mail.attachments.filter(isFile).slice(0, 50).map(fileOf),
  }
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
