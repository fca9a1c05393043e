/*
 * Builds the client's view of one matter from sample rows in memory. The matter's events that are
 * marked for the client give the milestones, the progress and the next deadline; the matter itself
 * gives the rest.
 */
import { isLate, type PracticeEvent } from '../records/events.ts'
import type { Matter } from '../records/matters.ts'
import { samplePeople } from '../records/samples/people.ts'
import type { PortalMatter } from './portalMatter.ts'

/** What `app.juriva_shown_matter` tells of a matter, for one of the samples. */
export function shownMatter(matter: Matter, all: readonly PracticeEvent[]): PortalMatter {
  const events = all.filter((event) => event.matter_id === matter.id && event.for_client)
  // `filter` made a new array, so sorting it in place leaves `all` in its order.
  const steps = events
    .filter(({ event_type }) => event_type === 'milestone')
    .sort((a, b) => a.position - b.position)
  // With 1 of 3 steps done the progress is 33; without steps the divisor is 1, so it's 0 and not
  // NaN.
  const done = steps.filter(({ done_at }) => done_at).length
  const next = events
    .filter((event) => !event.done_at && event.starts_on && !isLate(event))
    .map(({ starts_on }) => starts_on!)
    .sort()
  return {
    id: matter.id,
    title: matter.title,
    number: matter.matter_number,
    practice: matter.practice_area,
    attorney: samplePeople[matter.responsible_id ?? ''] ?? 'Nobody yet',
    status: matter.status,
    description: matter.client_summary ?? '',
    progress:
      matter.status === 'closed' ? 100 : Math.round((100 * done) / Math.max(steps.length, 1)),
    milestones: steps.map(({ title, done_at }) => ({ label: title, done: done_at !== null })),
    nextDeadline: next[0] ?? null,
    lastUpdate: matter.updated_at,
  }
}
