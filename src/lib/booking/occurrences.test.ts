import { expect, it } from 'vitest'
import { workTime } from '../../../tests/ground/workTime.ts'
import { expandMeetingOccurrences, occurrencesBetween } from './occurrences.ts'

const series = (starts_at: string, recurrence_type: string, more = {}) => ({
  starts_at,
  ends_at: new Date(Date.parse(starts_at) + 45 * 60_000).toISOString(),
  recurrence_type,
  recurrence_end_date: null as string | null,
  timezone: 'Europe/Berlin',
  ...more,
})
const days = (found: { starts_at: string }[]) =>
  found.map(({ starts_at }) => starts_at.slice(0, 10))

it('repeats a meeting at the same time on the wall', () => {
  const weekly = expandMeetingOccurrences(
    series('2027-03-22T09:00:00Z', 'weekly'),
    Date.parse('2027-04-06'),
  )
  expect(weekly.map(({ starts_at, ends_at }) => [starts_at, ends_at])).toEqual([
    ['2027-03-22T09:00:00.000Z', '2027-03-22T09:45:00.000Z'],
    ['2027-03-29T08:00:00.000Z', '2027-03-29T08:45:00.000Z'],
    ['2027-04-05T08:00:00.000Z', '2027-04-05T08:45:00.000Z'],
  ])
  const monthly = series('2027-01-31T09:00:00Z', 'monthly')
  expect(days(expandMeetingOccurrences(monthly, Date.parse('2027-05-01')))).toEqual([
    '2027-01-31',
    '2027-02-28',
    '2027-03-28',
    '2027-04-28',
  ])
  expect(expandMeetingOccurrences(series('2027-09-01T09:00:00Z', 'none'), 0)).toHaveLength(1)
})

it('ends a series, and still has the next ones of an old series', () => {
  const daily = series('2026-08-01T09:00:00Z', 'daily')
  const [from, until] = [Date.parse('2027-01-01'), Date.parse('2027-01-04')]
  expect(expandMeetingOccurrences(daily, until)).toHaveLength(100)
  expect(days(occurrencesBetween(daily, from, until))).toEqual([
    '2027-01-01',
    '2027-01-02',
    '2027-01-03',
  ])
  const ancient = { ...series('0101-01-01T09:00:00Z', 'weekly'), timezone: 'UTC' }
  const begun = workTime()
  expect(days(occurrencesBetween(ancient, from, Date.parse('2027-01-09')))).toEqual(['2027-01-02'])
  const monthly31st = { ...series('0101-01-31T09:00:00Z', 'monthly'), timezone: 'UTC' }
  expect(days(occurrencesBetween(monthly31st, from, Date.parse('2027-03-01')))).toEqual([
    '2027-01-28',
    '2027-02-28',
  ])
  expect(workTime() - begun).toBeLessThan(250)
  // A bare day ends it as that day begins; what people chose as the last day takes place.
  const ended = { ...daily, recurrence_end_date: '2027-01-02' }
  expect(days(expandMeetingOccurrences(ended, until, from))).toEqual(['2027-01-01'])
  expect(days(occurrencesBetween(ended, from, until))).toEqual(['2027-01-01', '2027-01-02'])
})
