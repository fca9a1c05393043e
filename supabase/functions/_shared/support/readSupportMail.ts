import { createHash } from 'node:crypto'
import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { type ReceivedMail, readMailbox } from '../mail/mailbox.ts'
import { provenEvent } from '../mail/readReturns.ts'
import { publicHost } from '../outgoing/publicHost.ts'
import { reasonOf } from '../steps/runSteps.ts'
import { type MailedFile, readCustomerMail } from './customerMail.ts'

/** Takes what customers wrote to a workspace's mailbox since the last time, and looks again within a minute. */
export async function readSupportMail(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_mailbox_id = readText(readObject(payload).mailbox_id, '')
  const mailbox = dataOf(await db.rpc('assistra_open_mailbox', { p_mailbox_id }))
  if (!mailbox.id) return
  let hasMore = false
  let p_error: string | undefined
  try {
    const { validity, last_uid, username, workspace_id } = mailbox
    hasMore = await readMailbox(
      {
        ...mailbox,
        user: username,
        host: await publicHost(host, mailbox.host),
        servername: mailbox.host,
      },
      {
        after: { validity, uid: last_uid },
        receive: (mail) => take(host, db, { p_mailbox_id, workspace_id }, mail),
      },
    )
  } catch (error) {
    p_error = reasonOf(error)
  }
  dataOf(await db.rpc('assistra_note_reading', { p_mailbox_id, p_has_more: hasMore, p_error }))
}

interface Place {
  p_mailbox_id: string
  workspace_id: string
}

async function take(
  host: FunctionHost,
  db: Client,
  { p_mailbox_id, workspace_id }: Place,
  { place, source, isCut }: ReceivedMail,
): Promise<void> {
  const at = { p_mailbox_id, p_validity: place.validity, p_uid: place.uid }
  const event = await provenEvent(host, db, source)
  if (event && event.event !== 'replied') {
    dataOf(await db.rpc('note_letters', { p_events: [event as Json] }))
    dataOf(await db.rpc('assistra_take_mail', at))
    return
  }
  const read = await readCustomerMail(source).catch(() => undefined)
  const mail = read && {
    ...read,
    letter_id: event?.id,
    files: await Promise.all(
      read.files.map((file) => keep(host, `${workspace_id}/assistra/`, read.mail_id, file)),
    ),
    ...(isCut && { text: `${read.text}\n\n(This mail was too long to be read whole.)` }),
  }
  const { error } = await db.rpc('assistra_take_mail', {
    ...at,
    p_mail: mail ?? unreadable(source),
  })
  if (!error) return
  // A mail that the database can't hold must not keep the others waiting, nor be forgotten.
  if (!/^(22|23|54|PT4)/.test(error.code)) throw error
  console.error('A mail could not be taken as it is:', error)
  dataOf(await db.rpc('assistra_take_mail', { ...at, p_mail: unreadable(source) }))
}

const unreadable = (source: Uint8Array) => ({
  mail_id: createHash('sha256').update(source).digest('hex'),
  subject: 'A mail that could not be read',
  name: 'Unknown sender',
  text: 'This mail could not be read here. Open it in the mailbox itself.',
})

/**
 * Files a customer's file under a name that the same mail gives it again, and no other: anybody can send the id of a
 * mail that they got, with another file. It never opens as a page.
 */
async function keep(
  host: FunctionHost,
  folder: string,
  mailId: string,
  { name, content }: MailedFile,
) {
  const digest = (part: string | Uint8Array) =>
    createHash('sha256').update(part).digest('hex').slice(0, 32)
  const key = `mail/${digest(mailId)}/${digest(content)}`
  const contentType = 'application/octet-stream'
  const stored = await (async () => {
    const store = objectStoreOf(host)
    const url = presign(store, { method: 'PUT', path: folder + key, expiresIn: 300, contentType })
    const headers = { 'content-type': contentType }
    return host.fetch(url, { method: 'PUT', body: content as BodyInit, headers })
  })().catch((error) => {
    console.error('A customer’s file could not be kept:', error)
    return undefined
  })
  return { name, size: content.length, key: stored?.ok ? key : null }
}
