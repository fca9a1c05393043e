import { expect, it } from 'vitest'
import { withConflicts } from './plans.ts'

it('marks sends of one channel that lie less than two hours apart', () => {
  const plan = (id: string, time: string, status = 'scheduled', channel = 'email') => ({
    id,
    status,
    channel,
    scheduled_at: `2027-03-01T${time}:00Z`,
  })
  const found = withConflicts([
    plan('a', '09:00'),
    plan('b', '10:59'),
    plan('c', '12:59'),
    plan('cancelled', '12:00', 'cancelled'),
    plan('sms', '09:00', 'scheduled', 'sms'),
  ])
  expect(found.map(({ id, conflict }) => [id, conflict?.match(/\d/)?.[0]])).toEqual([
    ['a', '1'],
    ['b', '1'],
    ['c', undefined],
    ['cancelled', '2'],
    ['sms', undefined],
  ])
})
