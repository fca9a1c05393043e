import type { Row } from '#core/data/client.ts'
import { changesIn } from '#core/history/history.ts'
import { capitalize } from '#lib/text.ts'

/** How much an event matters to whoever looks after the assessments. */
export const severities = {
  info: { label: 'Info', color: '#3b82f6' },
  warning: { label: 'Warning', color: '#f59e0b' },
  critical: { label: 'Critical', color: '#b91c1c' },
}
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
  invite: { label: 'Invite', color: '#06b6d4' },
  submit: { label: 'Submit', color: '#22c55e' },
  review: { label: 'Review', color: '#f97316' },
  permission_change: { label: 'Permission', color: '#ef4444' },
}
type LogAction = keyof typeof logActions

type LogKind = readonly [Severity, LogCategory, LogAction]

/**
 * What the database notes, by table and event. Whoever lets somebody in at people's data, or out, does what matters most.
 * A warning is what takes data away, and what gives one candidate another score or more time than they had.
 */
const kinds: Readonly<Record<string, LogKind>> = {
  'examora_assessments created': ['info', 'assessment', 'create'],
  'examora_assessments published': ['info', 'assessment', 'update'],
  'examora_assessments changed': ['info', 'assessment', 'update'],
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
  'examora_team_members added': ['critical', 'security', 'permission_change'],
  'examora_team_members role_changed': ['critical', 'security', 'permission_change'],
  'examora_team_members removed': ['critical', 'security', 'permission_change'],
}

export const logEvents = [...new Set(Object.keys(kinds).map((kind) => kind.split(' ')[1]!))]

type Entry = Pick<Row<'history'>, 'record_table' | 'event'>

export const labelOf = (event: string) => capitalize(event.replaceAll('_', ' '))

export const detailOf = (entry: Pick<Row<'history'>, 'details'>) =>
  changesIn(entry)
    .map(({ field, from, to }) => `${labelOf(field)}: ${from ?? '—'} → ${to ?? '—'}`)
    .join(', ')

export const kindOf = ({ record_table, event }: Entry): LogKind =>
  kinds[`${record_table} ${event}`] ?? ['info', 'system', 'update']

/** The kinds to ask the database for. Nothing chosen leaves out nothing. */
export function kindsWith(severity: string, category = ''): string[] | undefined {
  if (!severity && !category) return
  return Object.keys(kinds).filter((kind) => {
    const [itsSeverity, itsCategory] = kinds[kind]!
    return (!severity || severity === itsSeverity) && (!category || category === itsCategory)
  })
}
