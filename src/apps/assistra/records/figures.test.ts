/*
 * Sets the clock to three in the morning UTC on 1 February: in New York it is still 31 January, so
 * the zone decides the month.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { daysOf } from './figures.ts'

afterEach(() => vi.useRealTimers())

it.each([
  ['Europe/Berlin', 'month', '2027-01-01', '2027-02-01'],
  ['America/New_York', 'month', '2026-12-01', '2027-01-01'],
  ['America/New_York', '7', '2027-01-25', '2027-02-01'],
] as const)('reports by the clock of the workspace, in %s', (zone, period, from, to) => {
  vi.useFakeTimers({ now: new Date('2027-02-01T03:00:00Z') })
  expect(daysOf(period, zone)).toEqual([from, to])
})
