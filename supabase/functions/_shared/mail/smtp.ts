import { Transform } from 'node:stream'
import { createTransport, type SendMailOptions } from 'nodemailer'
import parseAddresses from 'nodemailer/lib/addressparser'
import { type Mail, toOne } from './mail.ts'
import { isHere } from './mailbox.ts'

type Env = (name: string) => string | undefined

/** How to reach the mail server that the settings name, or undefined without SMTP_HOST. */
function serverOf(env: Env) {
  const host = env('SMTP_HOST')
  if (!host) return undefined
  const port = Number(env('SMTP_PORT') || 465)
  const user = env('SMTP_USER')
  return {
    from: env('MAIL_FROM') || (user?.includes('@') ? user : `no-reply@${host}`),
    options: {
      host,
      port,
      secure: port === 465,
      // A password never travels unencrypted.
      requireTLS: Boolean(user),
      auth: user ? { user, pass: env('SMTP_PASSWORD') ?? '' } : undefined,
      ...patience,
    },
  }
}

const patience = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 30_000 }

/** Whom the suite's own letters come from. A hosted project sends those for signing in by itself, maybe in another name. */
export const sendersOf = (env: Env): string[] =>
  [serverOf(env)?.from ?? env('MAIL_FROM'), env('SIGN_IN_MAIL_FROM')].flatMap((from) =>
    parseAddresses(from ?? '', { flatten: true }).map(({ address }) => address),
  )

/** The mail server that the settings name, or undefined without SMTP_HOST. */
export function mailServer(env: Env) {
  const server = serverOf(env)
  if (!server) return undefined
  const transport = createTransport(server.options)
  return {
    send: async (mail: Mail) => {
      const address = parseAddresses(server.from, { flatten: true })[0]?.address
      const from = mail.fromName && address ? { name: mail.fromName, address } : server.from
      await transport.sendMail({ from, ...toOne(mail) })
    },
    /** Throws when the server can't be reached or refuses the sign-in. */
    check: () => transport.verify(),
  }
}

/** The same server for many letters, over connections that last until it is closed. */
export function lastingMailServer(env: Env) {
  const server = serverOf(env)
  if (!server) return undefined
  const transport = createTransport({
    ...server.options,
    pool: true,
    maxConnections: 10,
    maxMessages: 1000,
  })
  holdUntilBegun(transport)
  return {
    from: server.from,
    send: (mail: LastingMail) => transport.sendMail(mail),
    close: () => transport.close(),
  }
}

interface OwnServer {
  host: string
  port: number
  secure: boolean
  /** The server's name, where "host" is the address that it was found at. */
  servername?: string
  user: string
  password: string
  /** In place of a password, from a service at which people sign in. */
  accessToken?: string
}

/** Somebody's own mail server, as they named it, for one letter at a time. */
export function ownMailServer({ user, password, accessToken, servername, ...server }: OwnServer) {
  const transport = createTransport({
    ...server,
    ...patience,
    tls: { servername },
    // A password never travels unencrypted, but to this machine itself.
    requireTLS: !server.secure && !isHere(server.host),
    auth: accessToken ? { type: 'OAuth2', user, accessToken } : { user, pass: password },
  })
  holdUntilBegun(transport)
  return {
    send: (mail: LastingMail) => transport.sendMail(mail),
    /** Throws when the server can't be reached or refuses the sign-in. */
    check: () => transport.verify(),
  }
}

function holdUntilBegun(transport: Pick<ReturnType<typeof createTransport>, 'use'>): void {
  transport.use('stream', ({ message, data }, done) => {
    const { begin } = data as LastingMail
    if (begin) message?.transform(() => heldUntil(begin))
    done()
  })
}

export interface LastingMail extends SendMailOptions {
  /** Is waited for once a connection is free, before the server gets a word. If it fails, nothing is sent. */
  begin?: () => Promise<void>
}

function heldUntil(begin: () => Promise<void>): Transform {
  let begun: Promise<void> | undefined
  return new Transform({
    transform(text, _, done) {
      begun ??= begin()
      begun.then(() => done(null, text), done)
    },
  })
}
