/*
 * Puts activity entries into words, for the screen and for a CSV file. activityParts is the one
 * place where the wording is decided; activitySentence joins its parts, and the export puts that
 * sentence into its last column. People are resolved through the personOf function of the caller,
 * so nothing here loads data.
 */
import { saveTextFile } from '#core/files/saveTextFile.ts'
import type { Person } from '#core/talk/usePeople.ts'
import { writeQuotedCsv } from '#lib/csv.ts'
import { dayOf, localToday } from '#lib/day.ts'
import { roleLabels } from '#lib/organizations/roles.ts'
import { readObject, readText } from '#lib/read.ts'
import type { OrgActivity } from '../records/organization.ts'

/** The parts of a sentence that people look for: who, whom, and which team. */
export interface SentencePart {
  text: string
  isName?: boolean
}

type Names = (id: string | null) => Person

/** What an entry says, in parts with a blank between them. */
export function activityParts(entry: OrgActivity, personOf: Names): SentencePart[] {
  const name = (text: string): SentencePart => ({ text, isName: true })
  // The fallback covers a missing id as well as a person whose name is empty.
  const actor = name((entry.actor_id && personOf(entry.actor_id).name) || 'Someone')
  const member = (entry.target_id && personOf(entry.target_id).name) || 'a user'
  const metadata = readObject(entry.metadata)
  const team = name(readText(metadata.team_name, ''))
  // A role without a label is shown as it is stored.
  const role = (value: unknown) => {
    const stored = readText(value, '')
    return roleLabels[stored] ?? stored
  }
  // Lets the cases below mix plain words with names. Ann adding Bob to Design becomes five parts,
  // of which Ann, Bob and Design are names.
  const said = (...parts: (string | SentencePart)[]) =>
    parts.map((part) => (typeof part === 'string' ? { text: part } : part))
  switch (entry.activity_type) {
    case 'org_created':
      return said(actor, 'created this organization')
    case 'org_updated':
      return said(actor, 'updated organization settings')
    case 'member_added':
      return said(actor, 'added', name(member), 'as', role(metadata.role ?? 'member'))
    case 'member_removed':
      return said(actor, 'removed', name(member))
    case 'role_changed':
      return said(
        actor,
        'changed',
        name(`${member}'s role`),
        'from',
        role(metadata.old_role),
        'to',
        role(metadata.new_role),
      )
    case 'team_created':
    case 'team_updated':
    case 'team_deleted':
      // Cutting the five characters of team_ leaves the verb: team_created becomes created, as in
      // "Ann created team Design".
      return said(actor, `${entry.activity_type.slice(5)} team`, team)
    case 'team_member_added':
      return said(actor, 'added', name(member), 'to', team)
    case 'team_member_removed':
      return said(actor, 'removed', name(member), 'from', team)
    // A new activity type ends up here until it gets a case of its own.
    default:
      return said('Unknown activity')
  }
}

/**
 * The feed also puts a blank after each part, so a search over this text matches what people read
 * there.
 */
export const activitySentence = (entry: OrgActivity, personOf: Names): string =>
  activityParts(entry, personOf)
    .map(({ text }) => text)
    .join(' ')

export const activityCsv = (entries: readonly OrgActivity[], personOf: Names): string =>
  writeQuotedCsv(
    ['Date', 'Time', 'Type', 'Actor', 'Action'],
    entries.map((entry) => {
      // Date and time are split into two columns. toTimeString begins with the local time, and its
      // first eight characters are hours, minutes and seconds, such as 14:05:09.
      const moment = new Date(entry.created_at)
      return [
        dayOf(moment),
        moment.toTimeString().slice(0, 8),
        entry.activity_type,
        (entry.actor_id && personOf(entry.actor_id).name) || 'Unknown',
        activitySentence(entry, personOf),
      ]
    }),
  )

export const exportActivityCsv = (entries: readonly OrgActivity[], personOf: Names): void =>
  saveTextFile(`activity-log-${localToday()}.csv`, activityCsv(entries, personOf))
