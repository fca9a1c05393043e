import type { Buffer } from 'node:buffer'
import type { Json } from '#lib/database.generated.ts'
import { readObject, readText } from '#lib/read.ts'
import { openAccount } from '../../accounts/signIn.ts'
import { asService } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import { outgoingFetch } from '../../outgoing/outgoingFetch.ts'
import { publicHost } from '../../outgoing/publicHost.ts'
import { Refusal } from '../../reply.ts'
import { reasonOf } from '../../steps/runSteps.ts'
import { ownMailServer } from '../smtp.ts'
import { storable } from '../storable.ts'
import { whatBecame } from '../whatBecame.ts'
import { type Box, type BoxAccount, boxAccount, inBox, serversOf } from './openBox.ts'
import { readText as wordsOf } from './readHead.ts'
import { type QueuedSend, writeOwnLetter } from './writeOwnLetter.ts'

/** Sends what is due in a mailbox, one letter after the other, and gives the last one as it stands then. */
export async function sendWaiting(
  host: FunctionHost,
  accountId: string,
  sendId?: string,
): Promise<QueuedSend | undefined> {
  const db = asService(host)
  let last: QueuedSend | undefined
  for (;;) {
    const claimed = dataOf(
      await db.rpc('postara_claim_send', { p_account_id: accountId, p_id: sendId }),
    ) as QueuedSend | null
    // An empty row comes as one without values.
    if (!claimed?.id) return last
    last = await sendOne(host, claimed)
    if (sendId) return last
  }
}

async function sendOne(host: FunctionHost, send: QueuedSend): Promise<QueuedSend> {
  const db = asService(host)
  let isBegun = false
  /** From here on it may have arrived. Whoever comes late finds that another one has it. */
  const begin = async () => {
    const begun = dataOf(
      await db.rpc('postara_begin_send', { p_id: send.id, p_attempt: send.attempt_count }),
    )
    if (!begun) throw new Error('Somebody else sends this letter.')
    isBegun = true
  }
  const end = async (event: string, error?: string, mail?: Json) =>
    dataOf(
      await db.rpc('postara_end_send', {
        p_id: send.id,
        p_attempt: send.attempt_count,
        p_event: event,
        p_error: error && storable(error, 500),
        p_mail: mail,
      }),
    ) as QueuedSend

  try {
    const account = await boxAccount(db, send.account_id)
    const letter = await writeOwnLetter(host, account, send)
    const became = await hand(host, account, letter, begin).then(
      (refused) => ({
        event: 'sent',
        error: refused.length > 0 ? `Refused for ${refused.join('; ')}` : undefined,
      }),
      (error) => {
        const found = whatBecame(error)
        // Until the mail server was about to get it, nothing has left.
        return found.event === 'uncertain' && !isBegun ? { ...found, event: 'later' } : found
      },
    )
    const ended = await end(
      became.event,
      became.error,
      became.event === 'sent' ? await filedMail(account, send, letter) : undefined,
    )
    if (became.event === 'sent') await keepFiled(host, account, send, letter)
    return ended
  } catch (error) {
    if (isBegun) throw error
    // A mail that is passed on may have been moved a moment ago, as by the same filter.
    const isLasting =
      error instanceof Refusal && error.status < 500 && ![409, 429].includes(error.status)
    return end(isLasting ? 'failed' : 'later', reasonOf(error))
  }
}

/** What somebody uploaded for a letter is in that letter now. */
async function dropFiles(db: ReturnType<typeof asService>, { payload }: QueuedSend) {
  const paths = ((readObject(payload).attachments as unknown[]) ?? [])
    .map((each) => readText(readObject(each).path, ''))
    .filter(Boolean)
  if (paths.length === 0) return
  const { error } = await db.storage.from('postara-attachments').remove(paths)
  if (error) console.error('Files of a sent letter could not be removed:', error.message)
}

type Letter = Awaited<ReturnType<typeof writeOwnLetter>>

/** Hands a letter to the mail server, and gives those whom that refused while it took the others. */
async function hand(
  host: FunctionHost,
  account: BoxAccount,
  { people, leaves }: Letter,
  begin: () => Promise<void>,
): Promise<string[]> {
  const connection = account.connection_id ?? ''
  if (account.provider === 'microsoft') return handToGraph(host, connection, leaves, begin)
  const server =
    account.provider === 'google'
      ? {
          host: 'smtp.gmail.com',
          port: 465,
          secure: true,
          user: account.address,
          password: '',
          accessToken: await openAccount(host, connection),
        }
      : await ownServer(host, connection)
  const sent = await ownMailServer(server).send({
    envelope: { from: account.address, to: people },
    raw: leaves,
    begin,
  })
  const errors = (sent.rejectedErrors ?? []) as { recipient?: string; response?: string }[]
  return (sent.rejected ?? []).map((each) => {
    const reason = errors.find(({ recipient }) => recipient === each)?.response
    return reason ? `${each} (${reason})` : each
  })
}

async function ownServer(host: FunctionHost, connectionId: string) {
  const { smtp } = await serversOf(asService(host), connectionId)
  return {
    host: await publicHost(host, smtp.host),
    servername: smtp.host,
    port: smtp.port,
    secure: smtp.secure,
    user: smtp.username,
    password: smtp.password,
  }
}

/** Functions of a hosted project don't reach the port on which Microsoft takes letters, so they leave another way. */
async function handToGraph(
  host: FunctionHost,
  connectionId: string,
  letter: Buffer,
  begin: () => Promise<void>,
): Promise<string[]> {
  const token = await openAccount(host, connectionId, ['https://graph.microsoft.com/Mail.Send'])
  await begin()
  const server = host.env('MICROSOFT_GRAPH_SERVER') || 'https://graph.microsoft.com/v1.0'
  const response = await outgoingFetch(host, `${server}/me/sendMail`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'text/plain' },
    body: letter.toString('base64'),
  })
  if (response.ok) return []
  const { message } = readObject(readObject(await response.json().catch(() => undefined)).error)
  throw Object.assign(new Error(readText(message, `Microsoft answered ${response.status}.`)), {
    // As a mail server would say it.
    responseCode: response.status === 429 || response.status === 503 ? 450 : 550,
  })
}

/** Among the mails at once, as it will be found in the folder of sent ones. */
async function filedMail(
  account: BoxAccount,
  { payload }: QueuedSend,
  { mailId, answers, filed }: Letter,
) {
  const { to, cc, bcc, subject, attachments, automatic } = readObject(payload)
  const { body_text, snippet } = await wordsOf(filed.subarray(0, 500_000))
  return {
    mail_id: mailId,
    answers,
    subject: readText(subject, ''),
    from_email: account.address,
    from_name: account.display_name,
    to: to ?? [],
    cc: cc ?? [],
    bcc: bcc ?? [],
    reply_to: [],
    sent_at: new Date().toISOString(),
    snippet,
    body_text,
    attachments: ((attachments as unknown[]) ?? []).map((each, at) => {
      const { name, type, size } = readObject(each)
      // Its text comes first.
      return { id: String(at + 2), filename: name, content_type: type, size_bytes: size }
    }),
    size_bytes: filed.length,
    is_read: true,
    is_starred: false,
    is_automatic: automatic !== undefined,
    is_urgent: false,
    is_forwarded: false,
    is_private: false,
    category: null,
    leave_link: null,
  } as unknown as Json
}

/** Files a letter that left. Until that is done, what was uploaded for it lies here alone. */
async function keepFiled(
  host: FunctionHost,
  account: BoxAccount,
  send: QueuedSend,
  { filed }: Letter,
): Promise<void> {
  try {
    // Google and Microsoft file what they send by themselves.
    if (account.provider === 'imap') await inBox(host, account.id, (box) => file(box, filed))
    await dropFiles(asService(host), send)
  } catch (error) {
    console.error('A sent letter could not be filed:', reasonOf(error))
  }
}

/** Files the letters that left and could not be filed then. */
export async function fileLeft({ account, host, db }: Box): Promise<void> {
  if (account.provider !== 'imap') return
  for (const send of dataOf(await db.rpc('postara_unfiled', { p_account_id: account.id }))) {
    const letter = await writeOwnLetter(host, account, send).catch(() => undefined)
    if (letter) await keepFiled(host, account, send, letter)
  }
}

async function file({ client, db, account }: Box, letter: Buffer): Promise<void> {
  const known = dataOf(
    await db
      .from('postara_folders')
      .select('path')
      .match({ account_id: account.id, role: 'sent' })
      .limit(1),
  )
  const path = known[0]?.path ?? 'Sent'
  if (!known[0]) await client.mailboxCreate(path)
  await client.append(path, letter, ['\\Seen'])
}
