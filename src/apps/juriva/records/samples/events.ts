/*
 * Builds a store of events, from meetings and deadlines to milestones, out of tuples whose days
 * are relative to today. When the store is first opened, each day becomes a date, and date and
 * time together become the moment it is due. The place in the list gives the id, the position and
 * the order by creation.
 */
import { sampleScope } from '#core/live/sampleRows.ts'
import { addDays, localToday } from '#lib/day.ts'
import type { PracticeEvent } from '../events.ts'
import { sampleRows } from '../sampled.ts'

/**
 * Negative days are past, and null leaves the event without a date.
 */
type Listed = [
  matter: string,
  type: string,
  title: string,
  inDays: number | null,
  more?: Partial<PracticeEvent>,
]

/**
 * The 'x' in done_at only marks an event as done; the real time is worked out from its day.
 */
const listed: Listed[] = [
  [
    'lease',
    'meeting',
    'Talk with the landlord',
    2,
    { start_time: '10:00', end_time: '11:30', location: 'Pier 4, second floor' },
  ],
  ['lease', 'deadline', 'Answer to the notice', 6, { is_urgent: true, for_client: true }],
  [
    'patent',
    'hearing',
    'Claim construction hearing',
    9,
    { start_time: '09:30', location: 'District Court, room 12', for_client: true },
  ],
  ['patent', 'filing', 'Expert report', 4],
  ['dismissal', 'deadline', 'Claim for reinstatement', 13, { for_client: true }],
  [
    'merger',
    'meeting',
    'Questions on the data room',
    1,
    { start_time: '15:00', end_time: '16:00' },
  ],
  ['crash', 'deadline', 'Ask for the police report', -1],
  ['lease', 'milestone', 'Notice examined', -20, { done_at: 'x' }],
  ['lease', 'milestone', 'Offer to the landlord', -4, { done_at: 'x' }],
  ['lease', 'milestone', 'Agreement signed', 30],
  ['patent', 'milestone', 'Complaint filed', -180, { done_at: 'x' }],
  ['patent', 'milestone', 'Expert report', 4],
  ['patent', 'milestone', 'Judgment', null],
  ['merger', 'milestone', 'Data room read', -10, { done_at: 'x' }],
  ['merger', 'milestone', 'Purchase agreement signed', 40],
]

export const sampleEvents = sampleRows<PracticeEvent>(() => {
  const zone = Intl.DateTimeFormat().resolvedOptions().timeZone
  const today = localToday()
  return listed.map(([matter, event_type, title, inDays, more = {}], n) => {
    const starts_on = inDays === null ? null : addDays(today, inDays)
    // Without an offset the text is read as local time. An event with no start time is due at
    // 23:59, so it lasts through its day.
    const start = starts_on && new Date(`${starts_on}T${more.start_time ?? '23:59'}:00`)
    // Each event is a minute older than the one before, so sorting by newest first keeps the order
    // written above.
    const created_at = new Date(Date.now() - n * 60_000).toISOString()
    // more comes after the defaults to override them, and done_at after more, so that the mark
    // never reaches the row. Milestones are for the client by default, others only where more says
    // so.
    return {
      id: `sample-event-${n}`,
      workspace_id: sampleScope,
      matter_id: `sample-${matter}`,
      event_type,
      title,
      starts_on,
      start_time: null,
      end_time: null,
      zone,
      location: null,
      description: null,
      is_urgent: false,
      for_client: event_type === 'milestone',
      owner_id: null,
      position: n,
      due_at: start ? start.toISOString() : null,
      remind_at: null,
      done_by: null,
      created_by: null,
      created_at,
      updated_at: created_at,
      ...more,
      done_at: more.done_at && start ? start.toISOString() : null,
    }
  })
})
