import { addMonths, daysBetween, monthsBetween } from '#lib/day.ts'
import {
  calendarOf,
  clockOf,
  dateFromMoment,
  dateOf,
  dayOfDate,
  type FormulaDate,
  isFormulaDate,
  isReal,
  type Operand,
  serialOf,
  single,
  toText,
} from '../values.ts'
import {
  dateFrom,
  define,
  type FunctionTable,
  fail,
  overCells,
  textOf,
  valuesOf,
  wholeOf,
} from './define.ts'

const of = (run: (date: Date) => number) => define(1, 1, ([date]) => run(clockOf(dateFrom(date!))))

const made = (serial: number): FormulaDate => {
  const date = dateOf(serial)
  return isReal(date) ? date : fail('#VALUE!', 'Invalid date')
}

const dayNumber = (operand: Operand) => Math.floor(dateFrom(operand).serial)

/** 0 for Sunday to 6 for Saturday. */
const weekday = (serial: number) => (((serial - 1) % 7) + 7) % 7

const isWorkday = (serial: number, free: ReadonlySet<number>) =>
  weekday(serial) % 6 !== 0 && !free.has(serial)

const shown = (operand: Operand) => {
  const value = single(operand)
  return isFormulaDate(value) ? value : toText(value)
}

const noHolidays: ReadonlySet<number> = new Set()

const holidays = (operand: Operand | undefined) =>
  new Set(
    operand === undefined
      ? []
      : valuesOf([operand])
          .filter((value) => value !== null && value !== '')
          .map(dayNumber),
  )

/** The week of the year in which most of the Monday-to-Sunday week lies. */
function isoWeek(serial: number): number {
  const thursday = serial + 3 - ((weekday(serial) + 6) % 7)
  const year = calendarOf(dateOf(thursday)).getUTCFullYear()
  return Math.floor((thursday - serialOf(year, 1, 1)) / 7) + 1
}

function difference(from: Operand, to: Operand, unit: string): number {
  const [first, last] = [dayOfDate(dateFrom(from)), dayOfDate(dateFrom(to))]
  if (last < first) return fail('#VALUE!', 'The first date is the later one')
  // A month is over on its own day: from 31 January to 28 February none has passed.
  const isShort =
    last.slice(8) < first.slice(8) && addMonths(first, monthsBetween(first, last)) === last
  const months = monthsBetween(first, last) - (isShort ? 1 : 0)
  if (unit === 'D') return daysBetween(first, last)
  if (unit === 'M') return months
  if (unit === 'Y') return Math.floor(months / 12)
  if (unit === 'YM') return months % 12
  if (unit === 'MD') return daysBetween(addMonths(first, months), last)
  if (unit === 'YD') return daysBetween(addMonths(first, months - (months % 12)), last)
  return fail('#VALUE!', 'The unit is "D", "M", "Y", "YM", "MD" or "YD"')
}

/** The same day some months later, or the month's last one where it has fewer days. */
function monthsLater(operand: Operand, months: number): FormulaDate {
  const date = calendarOf(dateFrom(operand))
  const [year, month] = [date.getUTCFullYear(), date.getUTCMonth() + 1 + months]
  const first = serialOf(year, month, 1)
  return made(Math.min(first + date.getUTCDate() - 1, serialOf(year, month + 1, 0)))
}

export const dateFunctions = {
  TODAY: define(0, 0, (_, { now }) => dateOf(Math.floor(dateFromMoment(now).serial))),
  NOW: define(0, 0, (_, { now }) => dateFromMoment(now)),
  DATE: define(3, 3, ([given, month, day]) => {
    const year = wholeOf(given)
    // 24 stands for 1924, as in other spreadsheets.
    return made(
      serialOf(year >= 0 && year < 100 ? year + 1900 : year, wholeOf(month), wholeOf(day)),
    )
  }),
  TIME: define(3, 3, ([hour, minute, second]) => {
    const seconds = wholeOf(hour) * 3600 + wholeOf(minute) * 60 + wholeOf(second)
    return seconds < 0 ? fail('#VALUE!', 'A time can’t be negative') : (seconds % 86_400) / 86_400
  }),
  DATEVALUE: define(1, 1, ([text]) => dateOf(dayNumber(text!))),
  YEAR: of((date) => date.getUTCFullYear()),
  MONTH: of((date) => date.getUTCMonth() + 1),
  DAY: of((date) => date.getUTCDate()),
  HOUR: of((date) => date.getUTCHours()),
  MINUTE: of((date) => date.getUTCMinutes()),
  SECOND: of((date) => date.getUTCSeconds()),
  WEEKDAY: define(1, 2, ([date, kind]) => {
    const day = weekday(dayNumber(date!))
    const counting = wholeOf(kind, 1)
    if (counting === 1) return day + 1
    if (counting === 2) return ((day + 6) % 7) + 1
    return counting === 3 ? (day + 6) % 7 : fail('#VALUE!', 'Weeks are counted by 1, 2 or 3')
  }),
  WEEKNUM: define(1, 2, ([date, kind]) => {
    const day = dayNumber(date!)
    const newYear = serialOf(calendarOf(dateOf(day)).getUTCFullYear(), 1, 1)
    const shift = wholeOf(kind, 1) === 2 ? 6 : 0
    return Math.floor((day - newYear + ((weekday(newYear) + shift) % 7)) / 7) + 1
  }),
  ISOWEEKNUM: define(1, 1, ([date]) => isoWeek(dayNumber(date!))),
  EDATE: define(2, 2, ([date, months]) => monthsLater(date!, wholeOf(months))),
  EOMONTH: define(2, 2, ([date, months]) => {
    const { serial } = monthsLater(date!, wholeOf(months))
    const end = calendarOf(dateOf(serial))
    return made(serialOf(end.getUTCFullYear(), end.getUTCMonth() + 2, 0))
  }),
  /** Calendar days, whatever the hours. A plain number is no date here. */
  DAYS: define(2, 2, ([end, start]) => dayNumber(shown(end!)) - dayNumber(shown(start!))),
  DATEDIF: define(3, 3, ([from, to, unit]) => difference(from!, to!, textOf(unit).toUpperCase())),
  NETWORKDAYS: overCells(2, 3, ([from, to, off]) => {
    const [first, last, free] = [dayNumber(from!), dayNumber(to!), holidays(off)]
    const [start, end] = [Math.min(first, last), Math.max(first, last)]
    // Whole weeks have five days each; only the rest is counted day by day.
    const weeks = Math.floor((end - start + 1) / 7)
    let days = weeks * 5
    for (let day = start + weeks * 7; day <= end; day += 1)
      if (isWorkday(day, noHolidays)) days += 1
    for (const day of free) if (day >= start && day <= end && isWorkday(day, noHolidays)) days -= 1
    return last < first ? 0 - days : days
  }),
  WORKDAY: overCells(2, 3, ([from, count, off]) => {
    const [free, days] = [holidays(off), wholeOf(count)]
    if (Math.abs(days) > 100_000) return fail('#VALUE!', 'That is too far away')
    const step = Math.sign(days)
    let day = dayNumber(from!)
    for (let left = Math.abs(days); left > 0; ) {
      day += step
      if (isWorkday(day, free)) left -= 1
    }
    return made(day)
  }),
} satisfies FunctionTable
