/*
 * Brings new mail from a workspace's mailbox into the database. `readSupportMail` opens the
 * mailbox, has `readMailbox` pass each mail behind the last noted place to `take`, and then notes
 * how the reading went. `take` records a proven event about a sent letter, or stores the mail with
 * its files; one that can't be read or held is stored as a short notice instead.
 */
import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { type ReceivedMail, readMailbox } from '../mail/mailbox.ts'
import { digestOf, readMail } from '../mail/readMail.ts'
import { provenEvent } from '../mail/readReturns.ts'
import { publicHost } from '../outgoing/publicHost.ts'
import { reasonOf } from '../steps/runSteps.ts'
import { keepFiles } from './keepFiles.ts'

/** Takes what customers wrote to a workspace's mailbox since the last time, and looks again within a minute. */
export async function readSupportMail(payload: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const p_mailbox_id = readText(readObject(payload).mailbox_id, '')
  const mailbox = dataOf(await db.rpc('assistra_open_mailbox', { p_mailbox_id }))
  if (!mailbox.id) return
  let hasMore = false
  let p_error: string | undefined
  try {
    const { validity, last_uid, username, workspace_id, address } = mailbox
    hasMore = await readMailbox(
      {
        ...mailbox,
        user: username,
        host: await publicHost(host, mailbox.host),
        servername: mailbox.host,
      },
      {
        after: { validity, uid: last_uid },
        receive: (mail) => take(host, db, { p_mailbox_id, workspace_id, address }, mail),
      },
    )
  } catch (error) {
    // Kept instead of thrown, so that the reading is noted below even when it failed.
    p_error = reasonOf(error)
  }
  dataOf(await db.rpc('assistra_note_reading', { p_mailbox_id, p_has_more: hasMore, p_error }))
}

interface Place {
  p_mailbox_id: string
  workspace_id: string
  address: string
}

async function take(
  host: FunctionHost,
  db: Client,
  { p_mailbox_id, workspace_id, address }: Place,
  mail: ReceivedMail,
): Promise<void> {
  const { place, source } = mail
  // A uid means something only together with the mailbox's validity, so the two go along in each
  // call.
  const at = { p_mailbox_id, p_validity: place.validity, p_uid: place.uid }
  const event = (await provenEvent(host, db, source))?.event
  // A reply is a mail to be read, so it goes on below. For other events the place is taken without
  // a mail, and only after the event is noted: if noting throws, the place isn't taken.
  if (event && event.event !== 'replied') {
    dataOf(await db.rpc('note_letters', { p_events: [event as Json] }))
    dataOf(await db.rpc('assistra_take_mail', at))
    return
  }
  const read = await readMail(mail, address).catch(() => undefined)
  const { error } = await db.rpc('assistra_take_mail', {
    ...at,
    p_mail: read
      ? { ...read, letter_id: event?.id, files: await keepFiles(host, workspace_id, read) }
      : unreadable(source),
  })
  if (!error) return
  // A mail that the database can't hold must not keep the others waiting, nor be forgotten.
  if (!/^(22|23|54|PT4)/.test(error.code)) throw error
  console.error('A mail could not be taken as it is:', error)
  dataOf(await db.rpc('assistra_take_mail', { ...at, p_mail: unreadable(source) }))
}

/**
 * The id comes from the mail's own bytes, so the same mail gets the same id when it is taken
 * again.
 */
const unreadable = (source: Uint8Array) => ({
  mail_id: digestOf(source),
  digest: digestOf(source),
  subject: 'A mail that could not be read',
  name: 'Unknown sender',
  text: 'This mail could not be read here. Open it in the mailbox itself.',
})
