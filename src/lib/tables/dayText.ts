import { addDays, type Day, monthNames, readDay as readIsoDay } from '#lib/day.ts'
import { type Cell, textOf } from './cells.ts'
import { latinDigits } from './numberText.ts'

/** Which comes first in "03/04/2024". */
export type DayOrder = 'day-first' | 'month-first'

const time = String.raw`(?:,?[ T]+\d{1,2}:\d{2}.*)?$`
const yearFirst = new RegExp(String.raw`^(\d{4})([-/.])(\d{1,2})\2(\d{1,2})${time}`)
const yearLast = new RegExp(String.raw`^(\d{1,2})([-/.])(\d{1,2})\2(\d{4}|\d{2})${time}`)
/** "31122026" */
const joined = /^(\d\d)(\d\d)((?:19|20)\d\d)$/
const monthName = String.raw`([a-zä]{3,9})\.?`
/** "2024年2月29日", in Korean with signs of its own. */
const eastern = /^(\d{4})[年년] ?(\d{1,2})[月월] ?(\d{1,2})[日일]/
const dayThenName = new RegExp(
  String.raw`^(\d{1,2})(?:st|nd|rd|th|\.)?[- ]${monthName},?[- ](\d{4}|\d{2})${time}`,
  'i',
)
const nameThenDay = new RegExp(
  String.raw`^${monthName} (\d{1,2})(?:st|nd|rd|th)?,? (\d{4}|\d{2})${time}`,
  'i',
)

const german = 'januar februar märz april mai juni juli august september oktober november dezember'
const months = [monthNames.map((name) => name.toLowerCase()), german.split(' ')]

/** Whole names and their beginnings, from three letters on. */
const monthOf = (name = '') =>
  Math.max(
    ...months.map((names) => names.findIndex((month) => month.startsWith(name.toLowerCase())) + 1),
  )

/** Two digits mean 1970 to 2069. */
function dayFrom(year = '', month: string | number = '', day = ''): Day | undefined {
  const short = Number(year)
  const full = year.length > 2 ? short : short + (short < 70 ? 2000 : 1900)
  const two = (part: string | number) => String(part).padStart(2, '0')
  return readIsoDay(`${String(full).padStart(4, '0')}-${two(month)}-${two(day)}`)
}

/**
 * The day that a cell shows. Null for an empty cell, and undefined for what is no day. With dots
 * the day always comes first.
 */
export function readCellDay(cell: Cell | undefined, order: DayOrder): Day | null | undefined {
  if (typeof cell === 'object' && 'date' in cell) return readIsoDay(cell.date)
  const text = latinDigits(textOf(cell)).replace(eastern, '$1-$2-$3')
  if (/^[-–—]?$/.test(text)) return null
  // A date that lost its format is the number of days since the end of 1899.
  if (/^[2-7]\d{4}$/.test(text)) return addDays('1899-12-30', Number(text))

  const iso = yearFirst.exec(text)
  if (iso) return dayFrom(iso[1], iso[3], iso[4])
  const [, one, two, inYear] = joined.exec(text) ?? []
  if (one) return order === 'day-first' ? dayFrom(inYear, two, one) : dayFrom(inYear, one, two)
  const figures = yearLast.exec(text)
  if (figures) {
    const [, first, mark, second, year] = figures
    const isDayFirst = mark === '.' || order === 'day-first'
    return isDayFirst ? dayFrom(year, second, first) : dayFrom(year, first, second)
  }
  const named = dayThenName.exec(text)
  if (named) return dayFrom(named[3], monthOf(named[2]), named[1])
  const american = nameThenDay.exec(text)
  return american ? dayFrom(american[3], monthOf(american[1]), american[2]) : undefined
}

/**
 * The day of a cell with its time, where it shows one: "2027-01-05T16:30" on the clocks of whoever wrote it, or a moment
 * in UTC where the cell says so.
 */
export function readCellMoment(cell: Cell | undefined, order: DayOrder): string | null | undefined {
  const text = typeof cell === 'object' && 'date' in cell ? cell.date : latinDigits(textOf(cell))
  if (/^\d{4}-\d\d-\d\d[T ]\d\d:\d\d.*(Z|[+-]\d\d(:?\d\d)?)$/.test(text)) {
    const moment = new Date(text)
    return Number.isNaN(moment.getTime()) ? undefined : moment.toISOString()
  }
  const day = readCellDay(cell, order)
  const [, hour, minute, half] =
    /(\d{1,2}):(\d{2})(?::\d{2})?(?:\.\d+)?\s*([ap])?/i.exec(text) ?? []
  // Programs write midnight where they know no time.
  if (!day || !hour || Number(hour) + Number(minute) === 0) return day
  const hours = half ? (Number(hour) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hour)
  return hours < 24 && Number(minute) < 60
    ? `${day}T${String(hours).padStart(2, '0')}:${minute}`
    : undefined
}

/** Which order a date proves; "open" when it could be either, and nothing when it is no such date. */
export function provenDayOrder(text: string): DayOrder | 'open' | undefined {
  const [, first, mark, second] = yearLast.exec(text) ?? []
  if (!first || mark === '.') return undefined
  const [a, b] = [Number(first), Number(second)]
  if (a === b || a > 31 || b > 31 || (a > 12 && b > 12)) return undefined
  return a > 12 ? 'day-first' : b > 12 ? 'month-first' : 'open'
}
