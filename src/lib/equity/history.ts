/** What the activity lists show of audit entries and of decided SAFE conversions. */
import { toNumber } from '#lib/number.ts'
import type { Numeric } from './records.ts'

/** One before or after value of an audit entry, as text. */
export function formatAuditValue(
  field: string,
  value: unknown,
  classNames: ReadonlyMap<string, string>,
): string {
  if (value === null || value === undefined || value === '') return '—'
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (typeof value === 'number') return value.toLocaleString('en-US')
  if (field === 'share_class_id' && typeof value === 'string') {
    return classNames.get(value) ?? `Unknown class (${value.slice(0, 6)}…)`
  }
  const text = typeof value === 'object' ? JSON.stringify(value) : String(value)
  return text.length > 120 ? `${text.slice(0, 117)}…` : text
}

export interface ConversionRequest {
  id: string
  status: string
  proposed_shares?: Numeric
  proposed_price_per_share?: Numeric
  shareholder_name?: string | null
  shareholder_email?: string | null
  decision_reason?: string | null
  requested_by?: string | null
  decided_by?: string | null
  decided_at?: string | null
  created_at: string
}

export interface ConversionEvent {
  id: string
  request_id: string
  type: string
  occurred_at: string
  actor_id: string | null
  actor_name: string | null
  actor_email: string | null
  reason: string | null
  shareholder_label: string
  proposed_shares: number
  proposed_price_per_share: number
  status: string
}

export interface Actor {
  user_id: string
  display_name: string | null
  email: string | null
}

/** Who asked for each conversion and who decided it, newest first. */
export function conversionEvents(
  requests: readonly ConversionRequest[],
  actors: readonly Actor[],
): ConversionEvent[] {
  const actorById = new Map(actors.map((actor) => [actor.user_id, actor]))
  const events = requests.flatMap((request) => {
    const event = (type: string, at: string, by?: string | null, reason?: string | null) => ({
      id: `${request.id}:${type}`,
      request_id: request.id,
      type,
      occurred_at: at,
      actor_id: by ?? null,
      actor_name: actorById.get(by ?? '')?.display_name ?? null,
      actor_email: actorById.get(by ?? '')?.email ?? null,
      reason: reason ?? null,
      shareholder_label: request.shareholder_name || request.shareholder_email || 'Unknown holder',
      proposed_shares: toNumber(request.proposed_shares),
      proposed_price_per_share: toNumber(request.proposed_price_per_share),
      status: request.status,
    })
    const asked = event('requested', request.created_at, request.requested_by)
    return request.status === 'pending' || !request.decided_at
      ? [asked]
      : [
          event(request.status, request.decided_at, request.decided_by, request.decision_reason),
          asked,
        ]
  })
  return events.sort((a, b) => Date.parse(b.occurred_at) - Date.parse(a.occurred_at))
}
