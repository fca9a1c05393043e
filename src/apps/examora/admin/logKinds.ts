/*
 * Sorts the entries of the history by severity, category and action, and puts their details into
 * words. The database notes only a table and an event; the two joined by a space are the key to
 * everything else here. One map from these keys serves both ways: it says what kind an entry is,
 * and it turns a chosen severity or category back into the keys to ask for. A new event therefore
 * needs a line in that map before the filters can find it.
 */
import type { Row } from '#core/data/client.ts'
import { changesIn } from '#core/history/history.ts'
import { readObject } from '#lib/read.ts'
import { capitalize, plural } from '#lib/text.ts'

/** How much an event matters to whoever looks after the assessments. */
export const severities = {
  info: { label: 'Info', color: '#3b82f6' },
  warning: { label: 'Warning', color: '#f59e0b' },
  critical: { label: 'Critical', color: '#b91c1c' },
}
/**
 * Taken from the keys above, so the map of kinds can't name a severity that has no label and
 * color.
 */
type Severity = keyof typeof severities

export const logCategories = {
  assessment: { label: 'Assessment', color: '#a855f7' },
  candidate: { label: 'Candidate', color: '#06b6d4' },
  system: { label: 'System', color: 'var(--muted-foreground)' },
  security: { label: 'Security', color: '#ef4444' },
  data: { label: 'Data', color: '#f59e0b' },
}
type LogCategory = keyof typeof logCategories

export const logActions = {
  create: { label: 'Create', color: '#22c55e' },
  update: { label: 'Update', color: '#3b82f6' },
  delete: { label: 'Delete', color: '#ef4444' },
  export: { label: 'Export', color: '#a855f7' },
  invite: { label: 'Invite', color: '#06b6d4' },
  submit: { label: 'Submit', color: '#22c55e' },
  review: { label: 'Review', color: '#f97316' },
  permission_change: { label: 'Permission', color: '#ef4444' },
}
type LogAction = keyof typeof logActions

/**
 * The order counts, because the parts are read by their position and not by name.
 */
type LogKind = readonly [Severity, LogCategory, LogAction]

/**
 * What the database notes, by table and event. Whoever lets somebody in at people's data, or out, does what matters most.
 * A warning is what takes data away or out of the system, and what changes the conditions or the score of a test.
 */
const kinds: Readonly<Record<string, LogKind>> = {
  'examora_assessments created': ['info', 'assessment', 'create'],
  'examora_assessments published': ['info', 'assessment', 'update'],
  'examora_assessments changed': ['info', 'assessment', 'update'],
  'examora_assessments deleted': ['warning', 'assessment', 'delete'],
  'examora_assessments scored_again': ['warning', 'data', 'update'],
  'examora_candidates added': ['info', 'candidate', 'create'],
  'examora_candidates changed': ['info', 'candidate', 'update'],
  'examora_candidates deleted': ['warning', 'data', 'delete'],
  'examora_candidates judged': ['info', 'candidate', 'review'],
  'examora_candidates judged_again': ['info', 'candidate', 'review'],
  'examora_invitations invited': ['info', 'candidate', 'invite'],
  'examora_invitations invited_again': ['info', 'candidate', 'invite'],
  'examora_invitations revoked': ['info', 'candidate', 'update'],
  'examora_invitations expiring': ['info', 'system', 'update'],
  'examora_invitations expired': ['info', 'system', 'update'],
  'examora_invitations started': ['info', 'candidate', 'update'],
  'examora_invitations given_time': ['warning', 'candidate', 'update'],
  'examora_invitations submitted': ['info', 'candidate', 'submit'],
  'examora_invitations completed': ['info', 'candidate', 'review'],
  'examora_invitations reviewed': ['info', 'candidate', 'review'],
  'examora_invitations scored_again': ['warning', 'data', 'update'],
  'examora_invitations late_answer_counted': ['warning', 'data', 'update'],
  'examora_invitations signals_judged': ['info', 'candidate', 'review'],
  'examora_settings changed': ['warning', 'system', 'update'],
  'examora_settings exported': ['warning', 'data', 'export'],
  'examora_team_members added': ['critical', 'security', 'permission_change'],
  'examora_team_members role_changed': ['critical', 'security', 'permission_change'],
  'examora_team_members removed': ['critical', 'security', 'permission_change'],
}

/**
 * The second word of each key, so a key needs exactly one space between table and event. The Set
 * is needed because tables share events: "changed" occurs for assessments, candidates and settings
 * but is offered once.
 */
export const logEvents = [...new Set(Object.keys(kinds).map((kind) => kind.split(' ')[1]!))]

type Entry = Pick<Row<'history'>, 'record_table' | 'event'>

/** "late_answer_counted" and "retentionDays" in words. */
export const labelOf = (name: string) =>
  capitalize(name.replaceAll('_', ' ').replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`))

/**
 * Only a status is put into words, as its values are names like those of fields. Elsewhere null
 * and undefined become a dash, while 0, false and an empty text are kept as they are.
 */
const wordOf = (field: string, value: unknown) =>
  field === 'status' ? labelOf(String(value)) : String(value ?? '—')

/** What an entry says besides: whom it was about, how much, and what changed. */
export function detailOf(entry: Pick<Row<'history'>, 'details'>): string {
  // The details differ from event to event, so each of these may be missing.
  const { person, count, what, minutes, percentage } = readObject(entry.details)
  // Whatever is missing gives undefined or false and is filtered out before joining, so no stray
  // commas remain. A percentage of 0 stays, because by then it is the text "0%". A person A with a
  // percentage of 80 and no changes reads "A, 80%".
  return [
    person,
    count !== undefined && `${count} ${what}`,
    minutes !== undefined && plural(Number(minutes), 'minute'),
    typeof percentage === 'number' && `${percentage}%`,
    ...changesIn(entry).map(
      ({ field, from, to }) => `${labelOf(field)}: ${wordOf(field, from)} → ${wordOf(field, to)}`,
    ),
  ]
    .filter(Boolean)
    .join(', ')
}

/**
 * A pair that the map doesn't know still gets a kind, so the log can show any entry. For example,
 * examora_settings with changed gives warning, system and update.
 */
export const kindOf = ({ record_table, event }: Entry): LogKind =>
  kinds[`${record_table} ${event}`] ?? ['info', 'system', 'update']

/** The kinds to ask the database for. Nothing chosen leaves out nothing. */
export function kindsWith(severity: string, category = ''): string[] | undefined {
  // Undefined means no restriction, whereas an empty list means that no kind fits, as with
  // critical and assessment together. Callers have to keep the two apart.
  if (!severity && !category) return
  return Object.keys(kinds).filter((kind) => {
    // The key comes from the same map, so there is always a kind to read. An empty choice passes
    // everything: warning with data leaves 5 keys, and critical alone leaves the 3 of the team
    // members.
    const [itsSeverity, itsCategory] = kinds[kind]!
    return (!severity || severity === itsSeverity) && (!category || category === itsCategory)
  })
}
