import type { ImapFlow } from 'imapflow'
import type { Database } from '#lib/database.generated.ts'
import { readBoolean, readNumber, readObject, readText } from '#lib/read.ts'
import { openAccount } from '../../accounts/signIn.ts'
import { asService, type Client } from '../../clients.ts'
import { dataOf } from '../../dataOf.ts'
import type { FunctionHost } from '../../host.ts'
import { publicHost } from '../../outgoing/publicHost.ts'
import { Refusal } from '../../reply.ts'
import { connectMailbox, type Mailbox } from '../mailbox.ts'

/** A server for mail, as somebody entered it. */
export interface MailServer {
  host: string
  port: number
  secure: boolean
  username: string
}

export type BoxAccount = Database['public']['Tables']['postara_accounts']['Row']

/** A connected mailbox with the way to it. */
export interface Box {
  account: BoxAccount
  client: ImapFlow
  host: FunctionHost
  db: Client
}

/** Where the mailboxes of those services stand at which people sign in. */
const imapHosts = { google: 'imap.gmail.com', microsoft: 'outlook.office365.com' }

export const readServer = (value: unknown): MailServer => {
  const { host, port, secure, username } = readObject(value)
  return {
    host: readText(host, ''),
    port: readNumber(port, 0),
    secure: readBoolean(secure, true),
    username: readText(username, ''),
  }
}

/** The servers and passwords of a mailbox that was connected by address and password. */
export async function serversOf(db: Client, connectionId: string) {
  const { settings, passwords } = dataOf(
    await db
      .from('connected_accounts')
      .select('settings, passwords')
      .eq('id', connectionId)
      .single(),
  )
  const { imap, smtp } = readObject(settings)
  const { imap: reading, smtp: sending } = readObject(passwords)
  return {
    imap: { ...readServer(imap), password: readText(reading, '') },
    smtp: { ...readServer(smtp), password: readText(sending, '') },
  }
}

/** The way to a server that somebody named: only to public ones. */
export const mailboxAt = async (
  host: FunctionHost,
  server: MailServer & { password: string },
  address: string,
): Promise<Mailbox> => ({
  host: await publicHost(host, server.host),
  servername: server.host,
  port: server.port,
  isSecure: server.secure,
  user: server.username,
  password: server.password,
  address,
})

/** A mailbox's row, as long as its owner keeps it connected. */
export async function boxAccount(db: Client, accountId: string): Promise<BoxAccount> {
  const account = dataOf(
    await db
      .from('postara_accounts')
      .select()
      .eq('id', accountId)
      .not('connection_id', 'is', null)
      .is('closed_at', null)
      .maybeSingle(),
  )
  if (account) return account
  throw new Refusal(404, 'not_connected', 'This mailbox isn’t connected any more.')
}

/** As long as a call may take. A server that answers a sign at a time would keep its connection for ever. */
const longest = 150_000

/** Does something in a mailbox. The connection ends with it. */
export async function inBox<T>(
  host: FunctionHost,
  accountId: string,
  work: (box: Box) => Promise<T>,
): Promise<T> {
  const db = asService(host)
  const account = await boxAccount(db, accountId)
  const client = await connectMailbox(await wayTo(host, db, account))
  const timer = setTimeout(() => client.close(), longest)
  try {
    return await work({ account, client, host, db })
  } finally {
    clearTimeout(timer)
    await client.logout().catch(() => client.close())
  }
}

async function wayTo(
  host: FunctionHost,
  db: Client,
  { provider, connection_id, address }: BoxAccount,
): Promise<Mailbox> {
  const connection = connection_id ?? ''
  if (provider === 'google' || provider === 'microsoft') {
    const accessToken = await openAccount(host, connection)
    return {
      host: imapHosts[provider],
      port: 993,
      user: address,
      password: '',
      accessToken,
      address,
    }
  }
  return mailboxAt(host, (await serversOf(db, connection)).imap, address)
}
