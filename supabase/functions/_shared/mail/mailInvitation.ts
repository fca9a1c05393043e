import type { PostgrestError } from '@supabase/supabase-js'
import { databaseRefusal } from '../databaseRefusal.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'
import { letter } from './letter.ts'
import { productName, suiteName } from './productName.ts'
import { mailServer } from './smtp.ts'

/** Passes on why the database invites nobody, in its own words. */
export function refuseInvitation(error: PostgrestError): never {
  if (error.code === '42501') throw new Refusal(403, 'forbidden', error.message)
  if (error.code === '23505') throw new Refusal(409, 'already_member', error.message)
  throw databaseRefusal(error)
}

interface Invitation {
  to: string
  /** Missing for someone who is in the workspace already. */
  token: string | null
  subject: string
  heading: string
  line: string
  button: string
  /** Where someone without a token goes. */
  path?: string
  /** To what its apps share, and not to one that is a product of its own. */
  isToSuite?: boolean
}

export function invitationLetter(host: FunctionHost, invitation: Invitation) {
  const { to, token, subject, heading, line, button, path = '', isToSuite } = invitation
  const product = isToSuite ? '&product=orvane' : ''
  const place = token ? `/auth?invitation=${encodeURIComponent(token)}${product}` : path
  const link = requiredEnv(host, 'PAGE_URL') + place
  const mail = letter({
    from: isToSuite ? suiteName(host) : productName(host),
    to,
    subject,
    heading,
    paragraphs: [line, `Sign in or sign up with this address: ${to}`],
    button: { label: button, link },
    note: token
      ? "The invitation is good for seven days. If you don't know the sender, ignore this message."
      : undefined,
  })
  return { mail, link }
}

/**
 * Mails the link of an invitation. `sent` is false when no mail server is set up, or the settings are against it:
 * the link is then for the admin to hand over.
 */
export async function mailInvitation(host: FunctionHost, invitation: Invitation) {
  const { mail, link } = invitationLetter(host, invitation)
  const sent = await host.sendMail({ event: 'user_invited', ...mail })
  // With a mail server, only the settings can have kept it back.
  return { sent, link, ...(!sent && mailServer(host.env) && { isSwitchedOff: true }) }
}
