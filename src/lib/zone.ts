import { addDays, type Day } from './day.ts'

/** Days and months of shared figures are those of one time zone, wherever their reader sits. */

type Moment = string | number | Date

const numberOf = (moment: Moment): number =>
  typeof moment === 'number' ? moment : new Date(moment).getTime()

const clocks = new Map<string, Intl.DateTimeFormat>()

/** UTC stands in for a zone that this platform doesn't know. */
function clockOf(zone: string): Intl.DateTimeFormat {
  const known = clocks.get(zone)
  if (known) return known
  const make = (timeZone: string) =>
    new Intl.DateTimeFormat('en-US', {
      timeZone,
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    })
  let clock: Intl.DateTimeFormat
  try {
    clock = make(zone)
  } catch {
    clock = make('UTC')
  }
  clocks.set(zone, clock)
  return clock
}

/** What clocks show there, as if it were UTC. */
function shownIn(zone: string, at: number): number {
  const parts = Object.fromEntries(
    clockOf(zone)
      .formatToParts(at)
      .map(({ type, value }) => [type, Number(value)]),
  ) as Record<'year' | 'month' | 'day' | 'hour' | 'minute' | 'second', number>
  const { year, month, day, hour, minute, second } = parts
  return Date.UTC(year, month - 1, day, hour, minute, second)
}

/** The calendar day of a moment in a time zone. */
export const dayIn = (zone: string, moment: Moment = Date.now()): Day =>
  new Date(shownIn(zone, numberOf(moment))).toISOString().slice(0, 10)

/** What clocks there show at a moment, as "16:30". */
export const timeIn = (zone: string, moment: Moment): string =>
  new Date(shownIn(zone, numberOf(moment))).toISOString().slice(11, 16)

/** The moment at which a day begins in a time zone. */
export function startOfDayIn(zone: string, day: Day): number {
  const wanted = Date.parse(`${day}T00:00:00Z`)
  const shift = (at: number) => shownIn(zone, at) - at
  const first = wanted - shift(wanted)
  const start = wanted - shift(first)
  // Where clocks go forward at midnight, the day begins an hour later.
  return dayIn(zone, start) === day ? start : start + 3_600_000
}

/** The moment at which clocks there show a time such as "16:30"; an hour that they leave out counts as the next one. */
export function momentIn(zone: string, day: Day, time: string): number {
  const wanted = Date.parse(`${day}T${time}Z`)
  const shift = (at: number) => shownIn(zone, at) - at
  const near = wanted - shift(wanted)
  const found = wanted - shift(near)
  return shownIn(zone, found) === wanted ? found : Math.max(near, found)
}

/**
 * Whether clocks of two zones show the same all year. Browsers call one zone by different names, such as Asia/Kolkata and
 * Asia/Calcutta.
 */
export function clocksAgree(zone: string, other: string, from: number = Date.now()): boolean {
  const week = 7 * 24 * 3_600_000
  return (
    zone === other ||
    Array.from({ length: 53 }, (_, i) => from + i * week).every(
      (at) => shownIn(zone, at) === shownIn(other, at),
    )
  )
}

/** How many rows fall on each of some days in a row, by a moment that they name. */
export function countByDay<Row>(
  zone: string,
  days: readonly Day[],
  rows: readonly Row[],
  momentOf: (row: Row) => Moment,
): number[] {
  const counts = days.map(() => 0)
  // Days are looked up, not asked of the calendar for each of thousands of rows.
  const starts = days.map((day) => startOfDayIn(zone, day))
  const end = startOfDayIn(zone, addDays(days.at(-1)!, 1))
  for (const row of rows) {
    const at = numberOf(momentOf(row))
    if (at < starts[0]! || at >= end) continue
    counts[starts.findLastIndex((start) => start <= at)]! += 1
  }
  return counts
}

export interface Month {
  /** "2027-03" */
  key: string
  from: number
  /** The first moment of the next month. */
  to: number
}

/** The month of a moment with so many before and after it, the earliest first. */
export function monthsAround(zone: string, now: Moment, before: number, after = 0): Month[] {
  const [year, month] = dayIn(zone, now).split('-').map(Number) as [number, number]
  const firstDay = (shift: number) =>
    new Date(Date.UTC(year, month - 1 + shift, 1)).toISOString().slice(0, 10)
  const starts = Array.from({ length: before + after + 2 }, (_, i) =>
    startOfDayIn(zone, firstDay(i - before)),
  )
  return starts.slice(0, -1).map((from, i) => ({
    key: firstDay(i - before).slice(0, 7),
    from,
    to: starts[i + 1]!,
  }))
}

/** The last day of a month by its key. */
export const lastDayOf = (key: string): Day => {
  const [year, month] = key.split('-').map(Number) as [number, number]
  return addDays(new Date(Date.UTC(year, month, 1)).toISOString().slice(0, 10), -1)
}
