import type { PostgrestError } from '@supabase/supabase-js'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { Refusal } from '../reply.ts'
import { countLetter, isSenderBusy } from './countLetter.ts'
import { letter } from './letter.ts'
import { productName, suiteName } from './productName.ts'
import { mailServer } from './smtp.ts'

/** Passes on why the database invites nobody, in its own words. */
export function refuseInvitation(error: PostgrestError): never {
  if (error.code === '42501') throw new Refusal(403, 'forbidden', error.message)
  if (error.code === '23505') throw new Refusal(409, 'already_member', error.message)
  throw databaseRefusal(error)
}

export interface Invitation {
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

/** Counts an invitation's letter as the sender's, and mails it. */
export async function sendInvitation(host: FunctionHost, invitation: Invitation, senderId: string) {
  await countLetter(host, { to: invitation.to, senderId })
  return host.sendMail({ event: 'user_invited', ...invitationLetter(host, invitation).mail })
}

/**
 * Mails the link of an invitation. `sent` is false when no mail server is set up, or the settings are against it:
 * the link is then for the admin to hand over. What is more than a sender may write in an hour goes out later by itself.
 */
export async function mailInvitation(
  host: FunctionHost,
  invitation: Invitation,
  senderId: string,
): Promise<{ sent: boolean; link: string; isLater?: boolean; isSwitchedOff?: boolean }> {
  const { link } = invitationLetter(host, invitation)
  let sent: boolean
  try {
    sent = await sendInvitation(host, invitation, senderId)
  } catch (error) {
    if (!isSenderBusy(error)) throw error
    const { error: failure } = await asService(host).rpc('schedule_work', {
      p_kind: 'send-invitation',
      p_payload: { ...invitation, sender_id: senderId },
      p_due_at: new Date(Date.now() + 3_600_000).toISOString(),
    })
    if (failure) throw failure
    return { sent: true, isLater: true, link }
  }
  // With a mail server, only the settings can have kept it back.
  return { sent, link, ...(!sent && mailServer(host.env) && { isSwitchedOff: true }) }
}
