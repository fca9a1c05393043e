/*
 * Checks the grid of activityOf, its sums and its busiest day against a fixed today, so the result
 * doesn't depend on the clock.
 */
import { expect, it } from 'vitest'
import { activityOf, weeks } from './activity.ts'

it('counts the days of the last weeks, up to today', () => {
  // A Wednesday.
  const today = '2027-01-06'
  // The grid starts 79 days before today, on 2026-10-19, so the 18 mails of the day before must
  // not count. Two days tie at 2 mails, and the earlier is the busiest.
  const counts = new Map([
    ['2026-10-18', { sent: 9, received: 9 }],
    ['2026-10-19', { sent: 0, received: 2 }],
    ['2027-01-05', { sent: 1, received: 1 }],
    [today, { sent: 0, received: 1 }],
  ])
  const { days, values, total, activeDays, busiest } = activityOf(counts, today)
  expect([days[0]![0], days[2]![weeks - 1], days[6]![weeks - 1]]).toEqual([
    '2026-10-19',
    today,
    '2027-01-10',
  ])
  expect(values.map((row) => row[weeks - 1])).toEqual([0, 2, 1, ...Array(4).fill(undefined)])
  expect({ total, activeDays, busiest }).toEqual({
    total: 5,
    activeDays: 3,
    busiest: { day: '2026-10-19', count: 2 },
  })
  expect(activityOf(new Map(), today).busiest).toBeUndefined()
})
