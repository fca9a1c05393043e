import { createHash, createHmac } from 'node:crypto'
import { createTransport, type SendMailOptions } from 'nodemailer'
import type { Database } from '#lib/database.generated.ts'
import { type MailAddress, readAddresses, writeAddress } from '#lib/mail/addresses.ts'
import { withPictures } from '#lib/mail/withPictures.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../../host.ts'
import { Refusal } from '../../reply.ts'
import { linkKey, linkPlace } from '../letterLinks.ts'
import { plainLetter } from '../plainText.ts'
import { sortParts } from './mailParts.ts'
import type { BoxAccount } from './openBox.ts'
import { inMail, readFile, readPage } from './openMail.ts'

export type QueuedSend = Database['public']['Tables']['postara_scheduled_sends']['Row']

/** With all its files; providers take no more. */
const largest = 25_000_000

/** What proves that a counting picture is one of ours. */
export const openingMark = (host: FunctionHost): string =>
  createHmac('sha256', requiredEnv(host, 'SUPABASE_SERVICE_ROLE_KEY'))
    .update('openings')
    .digest('hex')

/** A letter as it leaves, and the same as it is filed: without the picture that says when it is opened. */
export async function writeOwnLetter(host: FunctionHost, account: BoxAccount, send: QueuedSend) {
  const {
    to,
    cc,
    bcc,
    subject,
    body_html,
    attachments,
    automatic,
    passes_on,
    track_open,
    ...asked
  } = readObject(send.payload)
  const db = asService(host)
  const earlierId = readText(asked.reply_to_message_id, '')
  const earlier = earlierId
    ? dataOf(
        await db
          .from('postara_messages')
          .select('mail_id, answers')
          .match({ id: earlierId, account_id: account.id })
          .maybeSingle(),
      )
    : undefined
  const files = readList(attachments)
    .filter(isObject)
    .map((file) => fetchFile(host, file))
  const passed = passes_on ? await passOn(host, readText(passes_on, '')) : undefined
  // Its files are known by their places after the words, also where nobody wrote any.
  const html = `${readText(body_html, '')}${passed?.html ?? ''}` || '<p><br></p>'
  const mailId = `<${send.id}@${account.address.split('@')[1]}>`
  // Without what tells it apart here from another sender's under the same name.
  const inReplyTo = earlier?.mail_id.replace(/ \([^()]*\)$/, '')
  const answers = earlier && inReplyTo ? [...earlier.answers, inReplyTo] : []
  const mail: SendMailOptions = {
    from: { name: account.display_name ?? '', address: account.address },
    to: forWriting(to),
    cc: forWriting(cc),
    bcc: forWriting(bcc),
    subject: readText(subject, '').replace(/\s+/g, ' ').trim(),
    html,
    text: plainLetter(html),
    attachments: [...(await Promise.all(files)), ...(passed?.files ?? [])],
    // The same for each attempt, so that whoever gets it twice sees it once.
    messageId: mailId,
    ...(inReplyTo && { inReplyTo, references: answers }),
    date: new Date(send.sent_at ?? Date.now()),
    // What was written as an address of its own content would be blocked by most readers.
    attachDataUrls: true,
    headers: {
      ...(automatic ? { 'Auto-Submitted': readText(automatic, 'auto-generated') } : {}),
      // Mailboxes that pass mail on to each other would do so for ever.
      ...(passed && {
        'X-Passed-On': createHash('sha256').update(account.id).digest('hex').slice(0, 16),
      }),
    },
  }
  const filed = await composed(mail)
  if (filed.length > largest * 1.4) {
    throw new Refusal(413, 'too_large', 'With its files, this letter is larger than 25 MB.')
  }
  const place = track_open === true ? linkPlace(host) : undefined
  const key = linkKey({ id: send.id, mark: openingMark(host) }, 'open')
  const picture = `<img src="${place?.replace(/letter$/, 'postara-opened')}?key=${key}" alt="" width="1" height="1">`
  return {
    mailId,
    answers,
    people: [to, cc, bcc].flatMap(readAddresses).map(({ email }) => email),
    leaves: place ? await composed({ ...mail, html: html + picture }) : filed,
    filed,
  }
}

const forWriting = (people: unknown) =>
  readAddresses(people).map(({ email, name }) => ({ address: email, name }))

/** As it goes over the wire. */
async function composed(mail: SendMailOptions): Promise<Buffer> {
  const writer = createTransport({ streamTransport: true, buffer: true, newline: 'windows' })
  const { message } = (await writer.sendMail(mail)) as unknown as { message: Buffer }
  return message
}

/** A file that somebody chose, from their own folder or out of another mail. */
async function fetchFile(host: FunctionHost, file: Record<string, unknown>) {
  const filename = readText(file.name, 'file')
  const path = readText(file.path, '')
  const db = asService(host)
  if (path) {
    const stored = dataOf(await db.storage.from('postara-attachments').download(path))
    return { filename, content: Buffer.from(await stored.arrayBuffer()), contentType: stored.type }
  }
  const { bytes, type } = await inMail(
    { db },
    host,
    readText(file.message_id, ''),
    (box, uid, structure) => readFile(box, uid, structure, readText(file.part, '1')),
  )
  return { filename, content: bytes, contentType: type }
}

/** A mail as a filter passes it on: what it shows, who wrote it, and its files. */
async function passOn(host: FunctionHost, messageId: string) {
  const db = asService(host)
  const head = dataOf(
    await db
      .from('postara_messages')
      .select('subject, from_email, from_name, to, sent_at')
      .eq('id', messageId)
      .single(),
  )
  const { page, files } = await inMail({ db }, host, messageId, async (box, uid, structure) => {
    const found = []
    for (const part of sortParts(structure).files)
      found.push(await readFile(box, uid, structure, part.part ?? '1'))
    return { page: await readPage(box, uid, structure), files: found }
  })
  const from: MailAddress = { email: head.from_email, name: head.from_name ?? '' }
  const lines = [
    'Forwarded message',
    `From: ${writeAddress(from)}`,
    `Date: ${head.sent_at}`,
    `Subject: ${head.subject}`,
    `To: ${readAddresses(head.to).map(writeAddress).join(', ')}`,
  ]
  const body = page.html
    ? withPictures(page.html, page.pictures)
    : `<pre style="white-space:pre-wrap">${escapeHtml(page.text)}</pre>`
  return {
    html: `<p>${lines.map(escapeHtml).join('<br>')}</p>${body}`,
    files: files.map(({ name, type, bytes }) => ({
      filename: name,
      contentType: type,
      content: bytes,
    })),
  }
}
