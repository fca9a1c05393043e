import { writeInWords } from '#core/ui/notation.ts'
import { addDays, type Day, daysBetween } from '#lib/day.ts'

/** Days from the first to the last, both included. */
export interface Span {
  start: Day
  end: Day
}

export type SpanPart = 'whole' | 'start' | 'end'

/** Moves a span, or one end of it, which never passes the other. */
export function shiftSpan({ start, end }: Span, part: SpanPart, days: number): Span {
  const later = (day: Day) => addDays(day, days)
  if (part === 'whole') return { start: later(start), end: later(end) }
  if (part === 'start') return { start: later(start) > end ? end : later(start), end }
  return { start, end: later(end) < start ? start : later(end) }
}

/** Whole days for a way in pixels; halves count upward. */
export const daysOf = (pixels: number, dayWidth: number): number =>
  dayWidth > 0 ? Math.round(pixels / dayWidth) + 0 : 0

/** The day with which a week begins. */
export type WeekStart = 'monday' | 'sunday'

/** Days since the week began. */
export const weekday = (day: Day, start: WeekStart = 'monday'): number =>
  (new Date(`${day}T00:00:00Z`).getUTCDay() + (start === 'monday' ? 6 : 0)) % 7

export const isWeekend = (day: Day): boolean => weekday(day) > 4

export const daysFrom = (first: Day, count: number): Day[] =>
  Array.from({ length: count }, (_, index) => addDays(first, index))

export const weekOf = (day: Day, start?: WeekStart): Day[] =>
  daysFrom(addDays(day, -weekday(day, start)), 7)

/** The weeks that a month touches, with the days of its neighbours. */
export function weeksOfMonth(day: Day, weekStart?: WeekStart): Day[][] {
  const first = `${day.slice(0, 8)}01`
  const start = addDays(first, -weekday(first, weekStart))
  const weeks: Day[][] = []
  for (let week = start; weeks.length === 0 || week.slice(0, 7) === day.slice(0, 7); ) {
    weeks.push(daysFrom(week, 7))
    week = addDays(week, 7)
  }
  return weeks
}

export interface WeekSegment<Item> {
  item: Item
  /** 0 to 6: where it begins within the week. */
  startCol: number
  span: number
  isStart: boolean
  isEnd: boolean
  /** 0 for the top one. */
  lane: number
}

/** Lays the spans of one week in as few lanes as the longest-first order needs. */
export function layoutWeekSegments<Item extends Span>(
  days: readonly Day[],
  items: readonly Item[],
): { segments: WeekSegment<Item>[]; laneCount: number } {
  const [first, last] = [days[0], days.at(-1)]
  if (!first || !last) return { segments: [], laneCount: 0 }
  const clipped = items.flatMap((item) => {
    if (item.end < first || item.start > last) return []
    const isStart = item.start >= first
    const isEnd = item.end <= last
    const startCol = isStart ? daysBetween(first, item.start) : 0
    const endCol = isEnd ? daysBetween(first, item.end) : days.length - 1
    return { item, startCol, span: endCol - startCol + 1, isStart, isEnd }
  })
  clipped.sort((a, b) => b.span - a.span || a.startCol - b.startCol)
  /** The taken days of each lane, one bit for each. */
  const lanes: number[] = []
  const segments = clipped.map((segment) => {
    const cells = ((1 << segment.span) - 1) << segment.startCol
    let lane = lanes.findIndex((taken) => (taken & cells) === 0)
    if (lane < 0) lane = lanes.push(0) - 1
    lanes[lane]! |= cells
    return { ...segment, lane }
  })
  return { segments, laneCount: lanes.length }
}

interface MonthRun {
  first: Day
  days: number
}

/** Consecutive days by month. */
export function monthRuns(first: Day, count: number): MonthRun[] {
  const runs: MonthRun[] = []
  for (const day of daysFrom(first, count)) {
    const run = runs.at(-1)
    if (run && run.first.slice(0, 7) === day.slice(0, 7)) run.days += 1
    else runs.push({ first: day, days: 1 })
  }
  return runs
}

/** A day in words, whatever the time zone. */
export const formatDay = (day: Day, options: Intl.DateTimeFormatOptions): string =>
  writeInWords(`${day}T00:00:00Z`, { ...options, timeZone: 'UTC' })

/** "4 Mar 2027", or "4 Mar - 9 Mar 2027". */
export function formatSpan({ start, end }: Span): string {
  const whole = formatDay(end, { day: 'numeric', month: 'short', year: 'numeric' })
  if (start === end) return whole
  const short = start.slice(0, 4) === end.slice(0, 4) ? {} : ({ year: 'numeric' } as const)
  return `${formatDay(start, { day: 'numeric', month: 'short', ...short })} - ${whole}`
}
