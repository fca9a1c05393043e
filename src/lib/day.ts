/**
 * A calendar day as "yyyy-mm-dd" text. It never becomes a moment in some time zone, so a day
 * stays the same day for everyone. Day numbers count from 1970-01-01.
 */
export type Day = string

const pattern = /^(\d{4})-(\d{2})-(\d{2})/

function numberOf(year: number, month: number, day: number): number {
  // setUTCFullYear, since Date.UTC reads the years 0 to 99 as 1900 to 1999.
  return Math.round(new Date(0).setUTCFullYear(year, month - 1, day) / 86_400_000)
}

function fromNumber(days: number): Day {
  return new Date(days * 86_400_000).toISOString().slice(0, 10)
}

function partsOf(day: Day): [number, number, number] {
  const [, year, month, date] = pattern.exec(day) ?? []
  if (!year) throw new RangeError(`Not a day: ${day}`)
  return [Number(year), Number(month), Number(date)]
}

/** The day that a text begins with (a timestamp counts), or nothing when there is no such day. */
export function readDay(value: unknown): Day | undefined {
  if (typeof value !== 'string') return undefined
  const day = pattern.exec(value)?.[0]
  return day && fromNumber(numberOf(...partsOf(day))) === day ? day : undefined
}

/** Whether lists may hold a day, or a moment as ISO text: with the year 1 among them, the database refuses the row. */
export const isOfOurTime = (day: string): boolean => day >= '1900-01-02' && day < '2999-12-31'

/** The local calendar day of a moment. */
export function dayOf(moment: Date): Day {
  const two = (value: number) => String(value).padStart(2, '0')
  return `${String(moment.getFullYear()).padStart(4, '0')}-${two(moment.getMonth() + 1)}-${two(moment.getDate())}`
}

const written = new Intl.DateTimeFormat('en-GB', {
  day: 'numeric',
  month: 'short',
  year: 'numeric',
  timeZone: 'UTC',
})

/** "4 May 2027": short, and read the same on both sides of the Atlantic. */
export const writeDay = (day: Day): string => written.format(new Date(`${day}T00:00:00Z`))

/** Today where this runs: on a page, the reader's own. */
export const localToday = (): Day => dayOf(new Date())

/** Today in UTC, as the database counts where a company says nothing else. */
export const utcToday = (): Day => new Date().toISOString().slice(0, 10)

export function addDays(day: Day, days: number): Day {
  return fromNumber(numberOf(...partsOf(day)) + days)
}

export const monthNames =
  'January February March April May June July August September October November December'.split(' ')

/**
 * Always count from the first day of a series: the 31st plus one month is the month's last day,
 * and plus two months it is the 31st again.
 */
export function addMonths(day: Day, months: number): Day {
  const [year, month, date] = partsOf(day)
  const first = numberOf(year, month + months, 1)
  const length = numberOf(year, month + months + 1, 1) - first
  return fromNumber(first + Math.min(date, length) - 1)
}

/** Whole days from the first to the second; negative when the second is earlier. */
export function daysBetween(from: Day, to: Day): number {
  return numberOf(...partsOf(to)) - numberOf(...partsOf(from))
}

/** Whole months that have passed; a month that starts on the 31st is complete on a shorter month's last day. */
export function monthsBetween(from: Day, to: Day): number {
  const [year, month] = partsOf(from)
  const [toYear, toMonth] = partsOf(to)
  const months = (toYear - year) * 12 + toMonth - month
  if (to >= from) return addMonths(from, months) > to ? months - 1 : months
  return addMonths(from, months) < to ? months + 1 : months
}
