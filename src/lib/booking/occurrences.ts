import { addDays, addMonths, type Day, daysBetween, monthsBetween } from '../day.ts'
import { dayIn, momentIn, startOfDayIn, timeIn } from '../zone.ts'

export type Recurrence = 'none' | 'daily' | 'weekly' | 'monthly'

/** When a meeting takes place: once, or again and again. */
export interface Series {
  starts_at: string
  ends_at: string
  recurrence_type: string
  /** A bare day ends the series as that day begins. */
  recurrence_end_date: string | null
  /** Whose clocks it follows; the device's own without. */
  timezone?: string
}

export type Occurrence<Meeting extends Series> = Meeting & {
  occurrenceDate: Date
  isRecurring: boolean
}

/** So that a series without an end stays cheap, however far one looks. */
const mostOccurrences = 100

const nextDay: Record<string, (day: Day) => Day> = {
  daily: (day) => addDays(day, 1),
  weekly: (day) => addDays(day, 7),
  // From the day before: a series of the 31st goes on with the 28th once it has met a February.
  monthly: (day) => addMonths(day, 1),
}

/**
 * When a meeting takes place up to a horizon. With `from`, those that were over by then are left out and not counted,
 * so that an old series still has its next ones. Each keeps the time that clocks show in the series' own zone.
 */
export function expandMeetingOccurrences<Meeting extends Series>(
  meeting: Meeting,
  horizon: Date | number,
  from?: Date | number,
): Occurrence<Meeting>[] {
  const start = Date.parse(meeting.starts_at)
  const length = Math.floor((Date.parse(meeting.ends_at) - start) / 60_000) * 60_000
  const next = nextDay[meeting.recurrence_type]
  if (!next) return [{ ...meeting, occurrenceDate: new Date(start), isRecurring: false }]

  const zone = meeting.timezone ?? Intl.DateTimeFormat().resolvedOptions().timeZone
  const end = meeting.recurrence_end_date
  const last = Math.min(Number(horizon), end ? momentOf(end, zone) : Number.POSITIVE_INFINITY)
  const earliest = from === undefined ? start : Number(from)
  const firstDay = dayIn(zone, Math.max(earliest - length, start))
  const time = timeIn(zone, start)
  const found: Occurrence<Meeting>[] = []
  const looked = firstOf(meeting.recurrence_type, dayIn(zone, start), firstDay)
  for (let day = looked; found.length < mostOccurrences; day = next(day)) {
    if (day < firstDay) continue
    const at = momentIn(zone, day, time)
    if (at > last) break
    if (from !== undefined && at + length <= earliest) continue
    found.push({
      ...meeting,
      starts_at: new Date(at).toISOString(),
      ends_at: new Date(at + length).toISOString(),
      occurrenceDate: new Date(at),
      isRecurring: true,
    })
  }
  return found
}

/** Where to begin looking: nobody walks day by day through the centuries of a series that a colleague dated wrong. */
function firstOf(recurrence: string, begins: Day, from: Day): Day {
  const step = { daily: 1, weekly: 7 }[recurrence]
  if (step) return addDays(begins, Math.floor(daysBetween(begins, from) / step) * step)
  let day = begins
  // After nine years, each has met a short February, and keeps its day.
  for (let months = 0; months < 108 && day < from; months += 1) day = addMonths(day, 1)
  return day < from ? addMonths(day, monthsBetween(day, from)) : begins
}

const momentOf = (end: string, zone: string): number =>
  /^\d{4}-\d\d-\d\d$/.test(end) ? startOfDayIn(zone, end) : Date.parse(end)

/** When a stored meeting takes place between two moments, its last day included. */
export function occurrencesBetween<Meeting extends Series>(
  meeting: Meeting,
  from: number,
  until: number,
): Occurrence<Meeting>[] {
  const { recurrence_end_date: end, timezone = 'UTC' } = meeting
  const whole = end && new Date(startOfDayIn(timezone, addDays(end, 1)) - 1).toISOString()
  return expandMeetingOccurrences({ ...meeting, recurrence_end_date: whole }, until, from)
    .filter(({ starts_at, ends_at }) => Date.parse(starts_at) < until && Date.parse(ends_at) > from)
    .map((occurrence) => ({ ...occurrence, recurrence_end_date: end }))
}
