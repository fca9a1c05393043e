import { readList, readObject, readText } from '../../read.ts'
import { plural } from '../../text.ts'

export const alertStatuses = ['open', 'acknowledged', 'auto_healed', 'resolved'] as const
export const alertSeverities = ['critical', 'warning'] as const

/** Something wrong with a sealed report or its archive. */
export interface ArchiveAlert {
  id: string
  report_id: string
  status: string
  severity: string
  message: string
  created_at: string
  acknowledged_at: string | null
  resolved_at: string | null
  resolution_note: string | null
  auto_heal_attempts: number
  auto_heal_succeeded_at: string | null
  escalated_at: string | null
  escalated_to: string[] | null
}

// ---------------------------------------------------------------- what people do with one

export type AlertAction = 'acknowledge' | 'resolve'
export const shortestResolutionNote = 3

export const alertRefusals = {
  unknown_status: 'This alert has a status that this version doesn’t know. Reload the page.',
  actor_required: 'Please sign in again.',
  already_resolved: 'This alert is resolved already.',
  already_acknowledged: 'This alert is acknowledged already.',
  resolution_note_required: 'Say in a few words how it was settled.',
}

/** What an action makes of an alert, or why it can't be done. */
export function decideAlertTransition({
  alert,
  action,
  actorId,
  note = '',
  now = new Date(),
}: {
  alert: Pick<ArchiveAlert, 'id' | 'status'>
  action: AlertAction
  actorId: string | null | undefined
  note?: string
  now?: Date
}) {
  const refused = (reason: keyof typeof alertRefusals) => ({ ok: false, reason }) as const
  if (!alertStatuses.some((status) => status === alert.status)) return refused('unknown_status')
  if (!actorId) return refused('actor_required')
  if (alert.status === 'resolved') return refused('already_resolved')
  const at = now.toISOString()
  if (action === 'acknowledge') {
    if (alert.status === 'acknowledged') return refused('already_acknowledged')
    const patch = { status: 'acknowledged', acknowledged_at: at, acknowledged_by: actorId }
    return { ok: true, patch } as const
  }
  const resolution_note = note.trim()
  if (resolution_note.length < shortestResolutionNote) return refused('resolution_note_required')
  const patch = { status: 'resolved', resolved_at: at, resolved_by: actorId, resolution_note }
  return { ok: true, patch } as const
}

// ---------------------------------------------------------------- how soon it was seen to

const hour = 3_600_000
const defaultSlaPolicy = { acknowledgeMs: 4 * hour, resolveMs: 48 * hour }

export interface SlaSpan {
  durationMs: number | null
  status: 'met' | 'breached' | 'pending' | 'n/a'
}

type Timed = Pick<ArchiveAlert, 'status' | 'created_at' | 'acknowledged_at' | 'resolved_at'>

export function computeAlertSla(
  alert: Timed,
  policy = defaultSlaPolicy,
  now = new Date(),
): { acknowledge: SlaSpan; resolve: SlaSpan } {
  const span = (end: string | null, limit: number): SlaSpan => {
    const to = end === null ? now.getTime() : Date.parse(end)
    const durationMs = to - Date.parse(alert.created_at)
    if (Number.isNaN(durationMs)) return { durationMs: null, status: 'n/a' }
    if (durationMs > limit) return { durationMs, status: 'breached' }
    return { durationMs, status: end === null ? 'pending' : 'met' }
  }
  return {
    acknowledge: span(alert.acknowledged_at ?? alert.resolved_at, policy.acknowledgeMs),
    resolve:
      alert.status === 'auto_healed' && !alert.resolved_at
        ? { durationMs: null, status: 'n/a' }
        : span(alert.resolved_at, policy.resolveMs),
  }
}

export const slaStates = ['breached', 'pending', 'met'] as const

/** One word for both spans: the worse of them. */
export function slaStateOf(alert: Timed, now?: Date): (typeof slaStates)[number] {
  const { acknowledge, resolve } = computeAlertSla(alert, defaultSlaPolicy, now)
  return (
    slaStates.find((state) => acknowledge.status === state || resolve.status === state) ?? 'met'
  )
}

/** 3.5h, 12d: as short as a column needs it. */
export function formatDuration(ms: number | null | undefined): string {
  if (ms === null || ms === undefined || !Number.isFinite(ms)) return '—'
  const minutes = ms / 60_000
  const [hours, days] = [minutes / 60, minutes / 1440]
  const short = (value: number) => (value < 10 ? value.toFixed(1) : String(Math.round(value)))
  if (ms < 1000) return `${Math.round(ms)}ms`
  if (ms < 60_000) return `${Math.round(ms / 1000)}s`
  if (minutes < 60) return `${Math.round(minutes)}m`
  return hours < 24 ? `${short(hours)}h` : `${short(days)}d`
}

// ---------------------------------------------------------------- what happened to it

interface AlertAuditRow {
  action: string
  created_at: string
  user_id: string | null
  entity_id: string | null
  changes: unknown
}

/** At equal times, what leads to the next comes first. */
const ranks = {
  created: 0,
  escalated: 1,
  auto_healed: 2,
  force_heal: 3,
  acknowledged: 4,
  bulk_acknowledged: 4,
  resolved: 5,
}

export interface AlertEvent {
  kind: keyof typeof ranks
  at: string
  /** Null for the system. */
  actorId: string | null
  label: string
  detail?: string
}

function eventOf({ action, created_at: at, user_id: actorId, changes }: AlertAuditRow) {
  const told = readObject(changes)
  const event = (kind: AlertEvent['kind'], label: string, detail?: string): AlertEvent[] => [
    { kind, at, actorId, label, ...(detail && { detail }) },
  ]
  const count = Number(told.acknowledged_count)
  const attempts = Number(told.previous_attempts) || 0
  switch (action) {
    case 'archive_alert.acknowledge':
      return event('acknowledged', 'Acknowledged')
    case 'archive_alert.bulk_acknowledge':
      return event(
        'bulk_acknowledged',
        'Acknowledged via bulk action',
        count > 0 ? `Part of a batch of ${count}` : undefined,
      )
    case 'archive_alert.resolve':
      return event('resolved', 'Resolved', readText(told.resolution_note, ''))
    case 'archive_alert.force_heal':
      return event(
        'force_heal',
        'Force re-heal triggered',
        `Retry budget reset (was ${plural(attempts, 'attempt')})`,
      )
    default:
      return []
  }
}

export function buildAlertTimeline(
  alert: Pick<
    ArchiveAlert,
    'id' | 'created_at' | 'escalated_at' | 'escalated_to' | 'auto_heal_succeeded_at'
  >,
  rows: readonly AlertAuditRow[],
): AlertEvent[] {
  const told = (kind: AlertEvent['kind'], at: string | null, label: string, detail?: string) =>
    at ? [{ kind, at, actorId: null, label, ...(detail && { detail }) }] : []
  const recipients = (alert.escalated_to ?? []).filter(Boolean).join(', ')
  const events: AlertEvent[] = [
    ...told('created', alert.created_at, 'Alert raised'),
    ...told(
      'escalated',
      alert.escalated_at,
      'Escalated by system',
      recipients && `Notified ${recipients}`,
    ),
    ...told('auto_healed', alert.auto_heal_succeeded_at, 'Auto-healed by system'),
    ...rows
      .filter(
        ({ entity_id, changes }) =>
          entity_id === alert.id ||
          (entity_id === null && readList(readObject(changes).alert_ids).includes(alert.id)),
      )
      .flatMap(eventOf),
  ]
  return events.sort((a, b) => Date.parse(a.at) - Date.parse(b.at) || ranks[a.kind] - ranks[b.kind])
}
