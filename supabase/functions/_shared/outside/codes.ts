import { createHmac, randomBytes, randomInt } from 'node:crypto'
import { plural } from '#lib/text.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { Refusal } from '../reply.ts'
import { type OutsideLink, tooManyTries } from './links.ts'

/** How long someone stays signed in, unless a company says otherwise: a working day. */
const usualHours = 12
const usualMinutes = 10

/** With the server's own key, so that whoever reads the database can't try all codes at home. */
export const keyedDigest = (host: FunctionHost, text: string): string =>
  createHmac('sha256', requiredEnv(host, 'SUPABASE_SERVICE_ROLE_KEY')).update(text).digest('hex')

const codeDigest = (host: FunctionHost, link: OutsideLink, email: string, code: string) =>
  keyedDigest(host, `code ${link.id} ${email} ${code}`)

/** A session can hold for one network address alone: its token says so, and the digest knows which. */
const boundMark = 'at.'
export const sessionDigest = (host: FunctionHost, token: string, address = '') =>
  keyedDigest(host, `session ${token}${token.startsWith(boundMark) ? ` from ${address}` : ''}`)

interface CodeRequest {
  link: OutsideLink
  /** What was typed, in lower case. */
  email: string
  /** The address that the link is for. */
  owner: string | null
  /** What the code opens, as the mail says it: "your equity in Northwind". */
  opens: string
  /** Whose page it is. */
  company?: string
  /** The address of the page. */
  page: string
  /** How long the code works. */
  minutes?: number
}

/**
 * Mails a code to the link's owner. Anyone else's address gets the same answer after the same time
 * and no mail, so that nobody learns whose link it is.
 */
export async function mailCode(host: FunctionHost, request: CodeRequest): Promise<void> {
  const { link, email, owner, opens, company, page, minutes = usualMinutes } = request
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const data = dataOf(
    await asService(host).rpc('note_outside_code', {
      p_link_id: link.id,
      p_email: email,
      p_digest: codeDigest(host, link, email, code),
      p_minutes: minutes,
    }),
  )
  if (!data) throw tooManyTries()
  if (email !== owner) return
  host.finishLater(
    host.sendMail(
      letter({
        to: email,
        company,
        // Subjects end up in logs, and on locked screens.
        subject: 'Your access code',
        heading: code,
        paragraphs: [
          // A name may end with a point of its own: "Søn, Inc.".
          `Type this code to open ${opens.replace(/\.$/, '')}. It expires in ${plural(minutes, 'minute')}.`,
        ],
        // A mail program opens it in a new window, which then asks for nothing but the code.
        button: {
          label: 'Back to the page',
          link: `${page}#code-for=${encodeURIComponent(email)}`,
        },
        note: 'If you did not ask for it, ignore this message. Never pass the code on.',
      }),
    ),
  )
}

interface SessionRequest extends Pick<CodeRequest, 'link' | 'email' | 'owner'> {
  hours?: number
  /** The only network address from which the session holds. */
  address?: string
}

/** Trades the code for the token of a session, which is kept as a digest alone. */
export async function openSession(
  host: FunctionHost,
  { link, email, owner, hours = usualHours, address }: SessionRequest,
  code: string,
) {
  const sessionToken = (address ? boundMark : '') + randomBytes(32).toString('base64url')
  const expiresAt = new Date(Date.now() + hours * 3_600_000).toISOString()
  const data = dataOf(
    await asService(host).rpc('try_outside_code', {
      p_link_id: link.id,
      p_email: email,
      // A code that was asked for with someone else's address opens nothing.
      p_digest: email === owner ? codeDigest(host, link, email, code) : '',
      p_session: sessionDigest(host, sessionToken, address),
      p_expires_at: expiresAt,
    }),
  )
  if (data === 'locked') throw tooManyTries()
  if (data !== 'open') {
    throw new Refusal(
      403,
      'wrong_code',
      'This code is wrong or has expired. Check the latest mail.',
    )
  }
  return { sessionToken, expiresAt }
}
