import type { FetchMessageObject, ImapFlow } from 'imapflow'

export interface Mailbox {
  host: string
  port: number
  user: string
  password: string
  /** In place of a password, from a service at which people sign in. */
  accessToken?: string
  /** Encrypted from the first word on; without it, the port tells. */
  isSecure?: boolean
  /** Where mail for it goes. */
  address: string
  /** The server's name, where "host" is the address that it was found at. */
  servername?: string
}

/** The mailbox for returned mail that the settings name, or undefined without MAILBOX_HOST. */
export function mailboxOf(env: (name: string) => string | undefined): Mailbox | undefined {
  const host = env('MAILBOX_HOST')
  const user = env('MAILBOX_USER') ?? ''
  const address = env('MAILBOX_ADDRESS') || user
  if (!host || !address.includes('@')) return undefined
  const port = Number(env('MAILBOX_PORT') || 993)
  return { host, port, user, password: env('MAILBOX_PASSWORD') ?? '', address }
}

/** How far a mailbox has been read. Its numbers start anew when "validity" changes. */
export interface MailboxPlace {
  validity: string
  uid: number
}

export interface ReceivedMail {
  place: MailboxPlace
  source: Uint8Array
  /** It is longer than what is read of it. */
  isCut: boolean
}

interface Reading {
  /** Undefined the first time: what came since yesterday is then new. */
  after: MailboxPlace | undefined
  /** Called for one message after the other, from the oldest on. */
  receive: (mail: ReceivedMail) => Promise<void>
  most?: number
  longest?: number
}

/** Signs in to a mailbox. Whoever asks for this ends the connection. */
export async function connectMailbox({
  host,
  port,
  user,
  password,
  accessToken,
  servername,
  isSecure = port === 993,
}: Mailbox): Promise<ImapFlow> {
  // Most who send mail read none, and this package takes a while to load.
  const { ImapFlow } = await import('imapflow')
  const client = new ImapFlow({
    host,
    port,
    servername,
    secure: isSecure,
    // A password never travels unencrypted, but to this machine itself.
    doSTARTTLS: isSecure || isHere(host) ? undefined : true,
    auth: accessToken ? { user, accessToken } : { user, pass: password },
    logger: false,
    connectionTimeout: 10_000,
    greetingTimeout: 10_000,
    socketTimeout: 60_000,
    // Anybody can name a server, and one that sends a gigabyte would take the memory of all.
    maxLiteralSize: 32_000_000,
    maxLineLength: 32_000_000,
    maxResponseSize: 64_000_000,
  })
  // Told to whoever waits for the command that it ends.
  client.on('error', () => {})
  await client.connect()
  return client
}

/** Opens the inbox for reading only, for as long as the work takes. */
async function inInbox<T>(
  mailbox: Mailbox,
  work: (client: ImapFlow, end: MailboxPlace) => Promise<T>,
): Promise<T> {
  const client = await connectMailbox(mailbox)
  try {
    const { uidValidity, uidNext } = await client.mailboxOpen('INBOX', { readOnly: true })
    return await work(client, { validity: String(uidValidity), uid: uidNext - 1 })
  } finally {
    await client.logout().catch(() => client.close())
  }
}

/** Where a mailbox ends at this moment: what comes from now on is new. Throws when it can't be opened. */
export const endOfMailbox = (mailbox: Mailbox): Promise<MailboxPlace> =>
  inInbox(mailbox, async (_, end) => end)

/**
 * Reads what came to a mailbox since the last time, whether or not someone has opened it meanwhile, and leaves
 * everything as it is. Gives whether there is more.
 */
export const readMailbox = (
  mailbox: Mailbox,
  { after, receive, most = 200, longest = 25_000_000 }: Reading,
): Promise<boolean> =>
  inInbox(mailbox, async (client, { validity }) => {
    const last = after?.validity === validity ? after.uid : undefined
    const yesterday = new Date(Date.now() - 24 * 3_600_000)
    const found = await client.search(
      last === undefined ? { since: yesterday } : { uid: `${last + 1}:*` },
      { uid: true },
    )
    // "From the next one on" always finds the last message, however old it is.
    const fresh = (found || []).filter((uid) => uid > (last ?? 0)).sort((a, b) => a - b)
    for (const uid of fresh.slice(0, most)) {
      const query = { uid: true, size: true, source: { maxLength: longest } }
      const message: FetchMessageObject | false = await client.fetchOne(String(uid), query, {
        uid: true,
      })
      // Someone may have deleted it just now.
      const source = message ? message.source : undefined
      if (!message || !source) continue
      await receive({
        place: { validity, uid },
        source,
        isCut: (message.size ?? 0) > longest,
      })
    }
    return fresh.length > most
  })

export const isHere = (host: string) => ['localhost', '127.0.0.1', '::1'].includes(host)
