import { type Day, readDay } from '#lib/day.ts'
import { tidy } from '#lib/number.ts'

/** What a cell can hold and a formula can answer. Plain values all through, so that a worker can send them. */
export type FormulaValue = number | string | boolean | null | FormulaDate | FormulaError

/** Rows from the top, each from the left. A row beyond the table's last one is an empty list. */
export type FormulaRange = readonly (readonly FormulaValue[])[]

export type Operand = FormulaValue | FormulaRange

/**
 * A calendar day as other spreadsheets count it, in days since the end of 1899, so that days add and
 * subtract. The time of day is the fraction, by the clock on the wall.
 */
export interface FormulaDate {
  serial: number
}

export type ErrorCode = '#VALUE!' | '#REF!' | '#N/A' | '#ERROR!'

/** An error is a value too: it travels through every formula that meets it. */
export interface FormulaError {
  code: ErrorCode
  message: string
}

export const formulaError = (code: ErrorCode, message: string): FormulaError => ({ code, message })

export const isFormulaError = (value: unknown): value is FormulaError =>
  typeof value === 'object' && value !== null && 'code' in value && 'message' in value

export const isFormulaDate = (value: unknown): value is FormulaDate =>
  typeof value === 'object' && value !== null && 'serial' in value

export const isRange = (value: Operand): value is FormulaRange => Array.isArray(value)

const firstDay = 25_569 // 1970-01-01
const dayLength = 86_400_000

export const dateOf = (serial: number): FormulaDate => ({ serial })

export const dateFromDay = (day: Day): FormulaDate =>
  dateOf(Date.parse(`${day}T00:00:00Z`) / dayLength + firstDay)

/** A moment as the clock on the wall shows it. */
export const dateFromMoment = (moment: Date): FormulaDate =>
  dateOf((moment.getTime() - moment.getTimezoneOffset() * 60_000) / dayLength + firstDay)

/** The date's calendar and clock, to be read with the UTC getters. */
export const calendarOf = ({ serial }: FormulaDate): Date =>
  new Date(Math.round((serial - firstDay) * dayLength))

/** The same to the nearest second, as clocks show the fractions that sums leave. */
export const clockOf = ({ serial }: FormulaDate): Date =>
  calendarOf({ serial: Math.round(serial * 86_400) / 86_400 })

export const serialOf = (year: number, month: number, day: number): number =>
  new Date(0).setUTCFullYear(year, month - 1, day) / dayLength + firstDay

/** From the year 1 to 9999: what has four digits. */
export const isReal = ({ serial }: FormulaDate): boolean => serial > -693_594 && serial < 2_958_466

/** "2024-03-05", with the time where there is one. */
function dateText(date: FormulaDate): string {
  if (!isReal(date)) return ''
  const text = calendarOf(date).toISOString()
  return Number.isInteger(date.serial) ? text.slice(0, 10) : text.slice(0, 16).replace('T', ' ')
}

/** The calendar day alone, as it is stored. */
export const dayOfDate = (date: FormulaDate): Day => dateText(dateOf(Math.floor(date.serial)))

const dayShape = /^\d{4}-\d{2}-\d{2}$/

/** Reads a day, or a moment with its time zone, which becomes local time. */
export function readDate(text: string): FormulaDate | undefined {
  const trimmed = text.trim()
  if (dayShape.test(trimmed)) {
    const date = dateFromDay(trimmed)
    // 31 February would become a day in March.
    const isThere = calendarOf(date).getUTCDate() === Number(trimmed.slice(8))
    return isThere ? date : undefined
  }
  if (!readDay(trimmed)) return undefined
  const moment = new Date(trimmed.replace(' ', 'T'))
  return Number.isNaN(moment.getTime()) ? undefined : dateFromMoment(moment)
}

const clockShape = /^(\d{1,2}):([0-5]\d)(?::([0-5]\d))?(?:\s*([ap])m)?$/i

/** "16:48" or "4:48 pm" as its share of a day. */
export function readClock(text: string): FormulaDate | undefined {
  const [, hours, minutes, seconds = 0, half] = clockShape.exec(text.trim()) ?? []
  const hour = half ? (Number(hours) % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : Number(hours)
  if (!(hour < 24) || (half && !(Number(hours) >= 1 && Number(hours) <= 12))) return undefined
  return dateOf((hour * 3600 + Number(minutes) * 60 + Number(seconds)) / 86_400)
}

/** The local calendar day of a stored date: a day as it stands, a moment by the clock on the wall. */
export function readLocalDay(value: unknown): Day | undefined {
  const date = typeof value === 'string' ? readDate(value) : value
  if (!isFormulaDate(date)) return undefined
  return typeof value === 'string' && dayShape.test(value) ? value : dayOfDate(date)
}

const numeric = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?%?$/i

const readNumeric = (text: string): number | undefined => {
  if (!numeric.test(text)) return undefined
  return text.endsWith('%') ? Number(text.slice(0, -1)) / 100 : Number(text)
}

/** The one value of an operand; a range of several stands for none. */
export function single(operand: Operand): FormulaValue {
  if (!isRange(operand)) return operand
  if (operand.length === 1 && operand[0]!.length <= 1) return operand[0]![0] ?? null
  return formulaError('#VALUE!', 'A range can’t stand where one value is needed')
}

/** No value and an emptied text count as 0, as empty cells do. */
export function toNumber(operand: Operand): number | FormulaError {
  const value = single(operand)
  if (typeof value === 'number') return value
  if (value === null) return 0
  if (typeof value === 'boolean') return value ? 1 : 0
  if (typeof value === 'string') {
    const text = value.trim()
    return (text ? readNumeric(text) : 0) ?? formulaError('#VALUE!', `“${value}” is not a number`)
  }
  return isFormulaError(value) ? value : value.serial
}

export function toText(value: FormulaValue): string {
  if (typeof value === 'string') return value
  if (value === null) return ''
  if (typeof value === 'number') return String(tidy(value))
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  return isFormulaError(value) ? value.code : dateText(value)
}

export function toBoolean(value: FormulaValue): boolean {
  if (typeof value === 'string') return !/^(?:|0|false|no)$/i.test(value.trim())
  return typeof value === 'object' ? value !== null : Boolean(value)
}

export function toDate(operand: Operand): FormulaDate | FormulaError {
  const value = single(operand)
  if (isFormulaDate(value) || isFormulaError(value)) return value
  // A plain number is the day that it counts to.
  const text = toText(value)
  const date = typeof value === 'number' ? dateOf(value) : (readDate(text) ?? readClock(text))
  return date && isReal(date) ? date : formulaError('#VALUE!', 'Invalid date')
}

const collator = new Intl.Collator(undefined, { sensitivity: 'accent' })

/** Fractions are equal where 15 digits agree: 0.1 + 0.2 is 0.3. */
function compareNumbers(a: number, b: number): number {
  const difference = a - b
  if (Number.isInteger(a) && Number.isInteger(b)) return difference
  return Math.abs(difference) <= Math.abs(a) * 1e-15 ? 0 : difference
}

const rank = (value: FormulaValue) =>
  typeof value === 'string' ? 1 : typeof value === 'boolean' ? 2 : 0

const emptyLike = (other: FormulaValue): FormulaValue =>
  typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0

const figure = (value: FormulaValue) =>
  typeof value === 'number' ? value : ((value as FormulaDate | null)?.serial ?? 0)

/**
 * Below zero, 0 or above it. Letter case doesn't count, and an empty cell equals 0, "" and false. A
 * number stands before every text, and a text before false and true. Beside a date a text that shows
 * one is a date as well.
 */
export function compareValues(left: FormulaValue, right: FormulaValue): number {
  let a = left ?? emptyLike(right)
  let b = right ?? emptyLike(left)
  if (typeof a === 'string' && isFormulaDate(b)) a = readDate(a) ?? a
  else if (typeof b === 'string' && isFormulaDate(a)) b = readDate(b) ?? b
  const order = rank(a) - rank(b)
  if (order) return order
  if (typeof a === 'string') {
    const [one, other] = [a.toLowerCase(), (b as string).toLowerCase()]
    return one === other ? 0 : collator.compare(one, other) || (one < other ? -1 : 1)
  }
  if (typeof a === 'boolean') return Number(a) - Number(b)
  return compareNumbers(figure(a), figure(b))
}
