/*
 * Checks the two-hour rule for clashing sends and the order of calendar events, with fixed dates
 * and a fixed present so that the results don't depend on the day of the run.
 */
import { expect, it } from 'vitest'
import { calendarEvents } from './calendarEvents.ts'
import type { PlannedSend } from './plannedSends.ts'
import { withConflicts } from './plans.ts'

it('marks sends of one channel that lie less than two hours apart', () => {
  const plan = (id: string, time: string, status = 'scheduled', channel = 'email') => ({
    id,
    status,
    channel,
    scheduled_at: `2027-03-01T${time}:00Z`,
  })
  // a and b lie 119 minutes apart and clash; b and c lie exactly 120 apart and don't. The
  // cancelled one is near b and c, so it gets a 2, yet it adds nothing to their counts.
  const found = withConflicts([
    plan('a', '09:00'),
    plan('b', '10:59'),
    plan('c', '12:59'),
    plan('cancelled', '12:00', 'cancelled'),
    plan('sms', '09:00', 'scheduled', 'sms'),
  ])
  // The first digit in the message is the number of clashing sends.
  expect(found.map(({ id, conflict }) => [id, conflict?.match(/\d/)?.[0]])).toEqual([
    ['a', '1'],
    ['b', '1'],
    ['c', undefined],
    ['cancelled', '2'],
    ['sms', undefined],
  ])
})

it('shows what is next, then what went out last, with the automations', () => {
  const day = (date: number) => `2027-03-${date}T09:00:00Z`
  const campaign = (id: string, sent_at: string | null, status = 'sent') => ({
    ...{ id, name: id, status, sent_at, updated_at: day(15) },
  })
  const plan = { id: 'next', campaign_name: 'next', scheduled_at: day(20), status: 'scheduled' }
  // Seen from the 16th, the 20th lies ahead; the 12th, 11th and 10th follow backwards. The draft
  // has no sending time and isn't on its way, so it is left out.
  const events = calendarEvents(
    [{ ...plan, campaign_id: null } as PlannedSend],
    [campaign('old', day(10)), campaign('late', day(12)), campaign('draft', null, 'draft')],
    [{ id: 'welcome', name: 'welcome', status: 'active', updated_at: day(11) }],
    Date.parse(day(16)),
  )
  expect(events.map(({ name }) => name)).toEqual(['next', 'late', 'welcome', 'old'])
})
