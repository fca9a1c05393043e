import { displayNameOf } from '../parts/people.ts'
import type { MailThread } from '../records/mail.ts'

export interface ThreadParticipant {
  email: string
  name: string
  messageCount: number
  lastActivity: string | null
  isOriginator: boolean
  roles: Set<'sender' | 'to' | 'cc'>
}

/** Everybody in a thread, with what they did there, the most active first. */
export function threadParticipants({
  messages = [],
  participant_emails,
  last_message_at,
}: MailThread): ThreadParticipant[] {
  const found = new Map<string, ThreadParticipant>()
  const originator = messages[0]?.from_email.toLowerCase()
  const meet = (
    email: string,
    name: string | null,
    lastActivity: string | null,
    isOriginator = false,
  ) => {
    const key = email.toLowerCase()
    let person = found.get(key)
    if (!person) {
      person = {
        email,
        name: name || displayNameOf(email),
        messageCount: 0,
        lastActivity,
        isOriginator,
        roles: new Set(),
      }
      found.set(key, person)
    }
    return person
  }
  for (const { from_email, from_name, to, cc, sent_at, created_at } of messages) {
    const at = sent_at ?? created_at
    const sender = meet(from_email, from_name, at, from_email.toLowerCase() === originator)
    sender.messageCount += 1
    sender.roles.add('sender')
    if (sent_at && sent_at > (sender.lastActivity ?? '')) sender.lastActivity = sent_at
    for (const { email, name } of to) meet(email, name, at).roles.add('to')
    for (const { email, name } of cc) meet(email, name, at).roles.add('cc')
  }
  for (const email of participant_emails) {
    if (!found.has(email.toLowerCase())) meet(email, null, last_message_at).roles.add('to')
  }
  return [...found.values()].sort((a, b) => b.messageCount - a.messageCount)
}
