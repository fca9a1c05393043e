import { readObject, readText } from '#lib/read.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { sameSecret } from '../rights/sameSecret.ts'
import { isProof, readLinkKey } from './letterLinks.ts'
import { mailboxOf, type ReceivedMail, readMailbox } from './mailbox.ts'
import { readMail } from './readMail.ts'
import { readReturnedMail } from './returnedMail.ts'

/**
 * Reads the mailbox for returned mail, and has each app told of its bounces, complaints, answers and of those who
 * leave. Again in a minute, for as long as there is a mailbox.
 */
export async function readReturns(_: unknown, host: FunctionHost): Promise<void> {
  const mailbox = mailboxOf(host.env)
  if (!mailbox) return
  const db = asService(host)
  const known = dataOf(
    await db
      .from('mailbox_places')
      .select('validity, last_uid')
      .eq('mailbox', mailbox.address)
      .maybeSingle(),
  )
  const after = known && { validity: known.validity, uid: known.last_uid }

  const hasMore = await readMailbox(mailbox, {
    after: after ?? undefined,
    receive: async (mail) => {
      const { place } = mail
      const event = await eventOf(host, db, mail, mailbox.address)
      dataOf(
        await db.rpc('note_returned_mail', {
          p_mailbox: mailbox.address,
          p_validity: place.validity,
          p_last_uid: place.uid,
          p_events: event ? [event] : [],
        }),
      )
    },
  })
  dataOf(await db.rpc('wake_mailbox', { p_after: hasMore ? 0 : 60 }))
}

/** What a message says, for the app that wrote the letter: an answer with its words, and its files where they are kept. */
async function eventOf(host: FunctionHost, db: Client, mail: ReceivedMail, own: string) {
  const proven = await provenEvent(host, db, mail.source)
  if (proven?.event.event !== 'replied') return proven?.event
  const { email, mail_id, files, ...answer } = await readMail(mail, own)
  const event = { ...proven.event, ...answer, from: email, message_id: mail_id }
  const { app, workspace_id } = proven.letter
  // These show all that was written. To all others, somebody on holiday has answered nothing.
  if (app !== 'assistra' && app !== 'juriva') return answer.is_automatic ? undefined : event
  const { keepFiles } = await import('../support/keepFiles.ts')
  const mail_files = { mail_id, files }
  return { ...event, files: await keepFiles(host, readText(workspace_id, ''), mail_files, app) }
}

/** What a message says, if it can prove which letter it is about. Anyone can write to this mailbox. */
export async function provenEvent(host: FunctionHost, db: Client, source: Uint8Array) {
  // One that can't be read says nothing, and must not keep the others waiting.
  const said = await readReturnedMail(source).catch(() => undefined)
  if (!said) return undefined
  const leaving = 'leave' in said ? readLinkKey(said.leave) : undefined
  const id = 'leave' in said ? leaving?.id : said.id
  if (!id) return undefined
  const letter = readObject(dataOf(await db.rpc('find_letter', { p_id: id })))
  const mark = readText(letter.mark, '')
  if (!mark) return undefined
  if (leaving) {
    return isProof(leaving.proof, { mark }, 'leave')
      ? { letter, event: { id, event: 'left', at: new Date().toISOString() } }
      : undefined
  }
  if (!('mark' in said) || !sameSecret(said.mark, mark)) return undefined
  const { mark: _, ...event } = said
  if (event.event !== 'arrived') return { letter, event }
  if (letter.app !== 'heraldo-check') return undefined
  const [{ readTrust }, { openResolver }] = await Promise.all([
    import('../marketing/readTrust.ts'),
    import('../marketing/checkDomain.ts'),
  ])
  const names = openResolver(host)
  const trust = await readTrust(source, (name, type) => names.resolve(name, type) as never)
  return { letter, event: { ...event, ...trust } }
}
