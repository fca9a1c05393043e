import { expect, it } from 'vitest'
import {
  daysFrom,
  daysOf,
  layoutWeekSegments,
  monthRuns,
  shiftSpan,
  weeksOfMonth,
} from './spans.ts'
import { openingDay, todayLeft } from './timelineScale.ts'

const span = (start: string, end = start) => ({ start: `2024-03-${start}`, end: `2024-03-${end}` })

it.each([
  ['through the weekend', '03', [span('07', '12')], [[4, 3, true, false, 0]]],
  ['into the next week', '10', [span('07', '12')], [[0, 3, false, true, 0]]],
  ['over all of it', '10', [span('05', '20')], [[0, 7, false, false, 0]]],
  ['in other weeks', '10', [span('09'), span('17')], []],
  [
    'longest first, each in the first lane with room',
    '03',
    [span('05'), span('04', '06'), span('07', '08')],
    [
      [1, 3, true, true, 0],
      [4, 2, true, true, 0],
      [2, 1, true, true, 1],
    ],
  ],
])('lays out events %s', (_, first, items, expected) => {
  const { segments, laneCount } = layoutWeekSegments(daysFrom(`2024-03-${first}`, 7), items)
  expect(
    segments.map(({ startCol, span, isStart, isEnd, lane }) => [
      startCol,
      span,
      isStart,
      isEnd,
      lane,
    ]),
  ).toEqual(expected)
  expect(laneCount).toBe(Math.max(0, ...segments.map(({ lane }) => lane + 1)))
})

it.each([
  ['whole', -3, span('05', '07')],
  ['start', 1, span('09', '10')],
  ['start', 5, span('10')],
  ['end', 2, span('08', '12')],
  ['end', -9, span('08')],
] as const)('shifts the %s by %i days, ends never passing each other', (part, days, expected) => {
  expect(shiftSpan(span('08', '10'), part, days)).toEqual(expected)
})

it.each([
  [58, 2],
  [9, 0],
  [12, 1],
  [-12, 0],
  [-13, -1],
])('counts %i pixels as %i days of 24', (pixels, days) => {
  expect(daysOf(pixels, 24)).toBe(days)
})

it('divides days into months and months into weeks', () => {
  expect(monthRuns('2024-01-28', 7).map(({ days }) => days)).toEqual([4, 3])
  const weeks = weeksOfMonth('2024-12-15')
  expect([weeks.length, weeks[0]![0], weeks.at(-1)![6]]).toEqual([6, '2024-11-25', '2025-01-05'])
  expect(weeksOfMonth('2027-02-01')).toHaveLength(4)
})

it('marks today where the scale has it, and opens where there is something to see', () => {
  const scale = { timelineStart: '2024-03-05', dayCount: 70, dayWidth: 24 }
  expect(todayLeft(scale, '2024-03-08')).toBe(84)
  expect(todayLeft(scale, '2024-03-04')).toBeUndefined()
  const spans = [{ start: '2023-01-01', end: '2023-02-01' }, span('01', '02')]
  expect(openingDay(spans, '2024-03-05')).toBe('2024-03-05')
  expect(openingDay(spans, '2024-06-01')).toBe('2024-03-01')
  expect(openingDay([], '2024-06-01')).toBe('2024-06-01')
})
