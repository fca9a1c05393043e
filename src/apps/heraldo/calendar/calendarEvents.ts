import type { Automation } from '../automations/automations.ts'
import type { Campaign } from '../records/campaigns.ts'
import type { PlannedSend } from './plannedSends.ts'

/** What stands on a day of the calendar. */
export interface CalendarEvent {
  id: string
  name: string
  at: string
  kind: 'plan' | 'campaign' | 'automation'
  status: string
  /** Where it opens; a plan without a campaign has nothing to show. */
  place?: string
  readers?: number
  conflict?: string | null
  /** Of a plan, what can be changed. */
  plan?: PlannedSend
}

/** What is planned, what went out, and the automations on the day of their last change: the next first, then the latest. */
export function calendarEvents(
  plans: readonly PlannedSend[],
  campaigns: readonly Pick<Campaign, 'id' | 'name' | 'status' | 'sent_at' | 'updated_at'>[],
  automations: readonly Pick<Automation, 'id' | 'name' | 'status' | 'updated_at'>[],
  now = Date.now(),
): CalendarEvent[] {
  const events: CalendarEvent[] = [
    ...plans.map((plan) => ({
      id: plan.id,
      name: plan.campaign_name,
      at: plan.scheduled_at,
      kind: 'plan' as const,
      status: plan.status,
      place: plan.campaign_id ? `campaign/${plan.campaign_id}` : undefined,
      readers: plan.audience_size,
      conflict: plan.conflict,
      plan,
    })),
    ...campaigns.flatMap(({ id, name, status, sent_at, updated_at }) => {
      // One that is on its way has no day yet.
      const at = sent_at ?? (status === 'sending' ? updated_at : null)
      return at
        ? [{ id, name, at, kind: 'campaign' as const, status, place: `campaign/${id}` }]
        : []
    }),
    ...automations.map(({ id, name, status, updated_at }) => ({
      ...{ id, name, at: updated_at, kind: 'automation' as const, status },
      place: `automation/${id}`,
    })),
  ]
  const time = ({ at }: CalendarEvent) => Date.parse(at)
  const sorted = events.sort((a, b) => time(a) - time(b))
  const next = sorted.findIndex((event) => time(event) >= now)
  const passed = next < 0 ? sorted : sorted.slice(0, next)
  return [...sorted.slice(passed.length), ...passed.toReversed()]
}
