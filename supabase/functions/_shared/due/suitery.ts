/*
 * Turns one recorded organization event into a letter to the person concerned. The payload holds
 * only the activity's id; address, names and roles come from a database function when the work
 * runs. Work without an address or with an event type that has no text ends quietly, before
 * anything is counted or sent.
 */
import { roleLabels } from '#lib/organizations/roles.ts'
import { readFilled, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import { letter } from '../mail/letter.ts'
import type { DueHandlers } from './handlers.ts'

/** Tells someone what others did with their place in an organisation. */
async function tellMember(payload: unknown, host: FunctionHost): Promise<void> {
  const p_activity_id = readText(readObject(payload).activityId, '')
  const event = readObject(
    dataOf(await asService(host).rpc('organization_event', { p_activity_id })),
  )
  const to = readFilled(event.email)
  if (!to) return
  const [actor, organization] = [readText(event.actor, 'Someone'), readText(event.organization, '')]
  const metadata = readObject(event.metadata)
  const team = readText(metadata.team_name, 'a team')
  // A role without a label is shown by its raw name, and a missing role as "Member".
  const labelOf = (role: unknown) => roleLabels[readText(role, '')] ?? readText(role, 'Member')
  // All four texts are built on each call, whatever the type, so the values above need fallbacks
  // even where an event has no team or roles.
  const texts: Record<string, [heading: string, line: string]> = {
    role_changed: [
      `Your role in ${organization} has changed`,
      `${actor} changed your role from ${labelOf(metadata.old_role)} to ${labelOf(metadata.new_role)}.`,
    ],
    member_removed: [
      `You are no longer in ${organization}`,
      `${actor} removed you from the organization.`,
    ],
    team_member_added: [
      `You are in ${team} now`,
      `${actor} added you to ${team} in ${organization}.`,
    ],
    team_member_removed: [
      `You are no longer in ${team}`,
      `${actor} removed you from ${team} in ${organization}.`,
    ],
  }
  // An unknown type gives the empty list, which leaves both parts undefined and stops at the next
  // line.
  const [heading, line] = texts[readText(event.type, '')] ?? []
  if (!heading || !line) return
  // Whoever gives a role and takes it away again, over and over, fills nobody's mailbox.
  await countLetter(host, { to, about: `organization ${readText(event.organizationId, '')}` })
  const button = { label: 'Open Suitery', link: `${requiredEnv(host, 'PAGE_URL')}/suitery` }
  await host.sendMail(letter({ to, subject: heading, heading, paragraphs: [line], button }))
}

export const suiteryHandlers: DueHandlers = { 'organization-event': tellMember }
