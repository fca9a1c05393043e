/*
 * Tries a mailbox's IMAP and SMTP servers side by side and, in "save" mode, stores the connection
 * once both have opened. Each attempt runs inside tried, which turns a thrown error into a Check,
 * so the answer can show both results even when both failed. Guesses are counted before either
 * server is contacted. Storing takes two steps in a fixed order: the upsert gives the connection's
 * id, and postara_keep_account makes the account from it.
 */
import { z } from 'zod'
import { asService } from '../_shared/clients.ts'
import { databaseRefusal } from '../_shared/databaseRefusal.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { mailboxAt } from '../_shared/mail/box/openBox.ts'
import { countGuess } from '../_shared/mail/countGuess.ts'
import { connectMailbox } from '../_shared/mail/mailbox.ts'
import { ownMailServer } from '../_shared/mail/smtp.ts'
import { publicHost } from '../_shared/outgoing/publicHost.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'
import { reasonOf } from '../_shared/steps/runSteps.ts'

/**
 * Host and username lose their outer spaces, but the password is kept exactly as typed, since a
 * space may belong to it.
 */
const server = z.object({
  host: z.string().trim().min(1).max(300),
  port: z.int().min(1).max(65_535),
  secure: z.boolean(),
  username: z.string().trim().min(1).max(320),
  password: z.string().min(1).max(1000),
})

export const body = z.object({
  /** "test" only tries the servers. */
  mode: z.enum(['test', 'save']),
  email: z.email('Write it like ann@example.com.').max(320),
  display_name: z.string().max(200).nullish(),
  imap: server,
  smtp: server,
})

/**
 * The detail is filled in only when ok is false.
 */
interface Check {
  ok: boolean
  detail?: string
}

/** Connects a mailbox by address and password, once both of its servers were found to open. */
export default async function imapConnect(request: Request, host: FunctionHost) {
  const { user } = await caller(request, host)
  const { mode, email, display_name, imap, smtp } = await readBody(request, body)
  const address = email.toLowerCase()
  // Must stay ahead of the attempts: a caller over the limit has to be stopped before a server
  // hears the password.
  await countGuess(host, user.id, imap.username, smtp.username)
  const [reading, sending] = await Promise.all([
    tried(async () => {
      const client = await connectMailbox(await mailboxAt(host, imap, address))
      // A failed goodbye only closes the connection. The sign-in has worked by then, so it must
      // not count as a failed check.
      await client.logout().catch(() => client.close())
    }),
    tried(async () => {
      // Thrown inside tried, this becomes the detail of the smtp check and not a 422 answer of the
      // whole call.
      if (host.isBrief && [25, 587].includes(smtp.port)) {
        throw new Refusal(
          422,
          'port_closed',
          `This backend can’t reach port ${smtp.port}. Use 465 or 2525, if your provider has one of them.`,
        )
      }
      const { username: user, ...way } = smtp
      // The host is replaced by what publicHost gives, so servername keeps the typed name for TLS.
      // In the call below, place is spread after way so that its host wins.
      const place = { host: await publicHost(host, smtp.host), servername: smtp.host }
      await ownMailServer({ ...way, ...place, user }).check()
    }),
  ])
  const checks = { imap: reading, smtp: sending }
  const isOpen = reading.ok && sending.ok
  const error = isOpen ? undefined : 'The mailbox can’t be connected like this.'
  // Nothing has been stored up to here, so a test and a failed save both leave the database as it
  // was.
  if (!isOpen || mode === 'test') return reply({ ok: isOpen, error, checks })

  const db = asService(host)
  // Takes the passwords out of the settings, so that they are written to the passwords column
  // alone.
  const { password: forReading, ...imapSettings } = imap
  const { password: forSending, ...smtpSettings } = smtp
  const connection = dataOf(
    await db
      .from('connected_accounts')
      .upsert(
        {
          user_id: user.id,
          workspace_id: null,
          app: 'postara',
          provider: 'imap',
          address,
          name: display_name ?? '',
          settings: { imap: imapSettings, smtp: smtpSettings },
          passwords: { imap: forReading, smtp: forSending },
          error: null,
        },
        { onConflict: 'user_id,workspace_id,app,provider,address' },
      )
      .select('id')
      .single(),
  )
  const kept = await db.rpc('postara_keep_account', {
    p_connection_id: connection.id,
    p_display_name: display_name || undefined,
  })
  if (kept.error) throw databaseRefusal(kept.error)
  return reply({ ok: true, error, checks, accountId: kept.data })
}

async function tried(work: () => Promise<void>): Promise<Check> {
  try {
    await work()
    return { ok: true }
  } catch (error) {
    // ImapFlow marks a refused sign-in with authenticationFailed, Nodemailer with the code EAUTH.
    // Their server texts differ too: responseText from the one, response from the other.
    const { authenticationFailed, code, responseText, response } = error as Record<string, unknown>
    if (authenticationFailed || code === 'EAUTH') {
      return {
        ok: false,
        detail:
          'The server refused the name or the password. Some providers want an app password here, which you make in their own settings.',
      }
    }
    return { ok: false, detail: String(responseText || response || reasonOf(error)) }
  }
}
