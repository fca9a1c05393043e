import { readDay } from '#lib/day.ts'
import type { Cell } from '#lib/tables/cells.ts'
import type { DecimalMark } from '#lib/tables/numberText.ts'

/** Which number comes first in "03/04/2024": the month with "mdy", else the day. */
export type DateOrder = 'mdy' | 'dmy'

/** Rounds to the smallest unit that a ledger keeps, halves towards positive infinity. */
export const roundCents = (amount: number, digits = 2): number =>
  Math.round((amount + Number.EPSILON) * 10 ** digits) / 10 ** digits

const months = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ')
const monthOf = (word: string) => months.indexOf(word.slice(0, 3).toLowerCase()) + 1

/** A day that exists, in a year that books are kept for. */
function dayFrom(year: number, month: number, day: number): string | null {
  if (year < 1900 || year > 2200) return null
  const two = (part: number) => String(part).padStart(2, '0')
  return readDay(`${year}-${two(month)}-${two(day)}`) ?? null
}

function yearOf(text: string): number {
  const year = Number(text)
  return year >= 100 ? year : year + (year >= 70 ? 1900 : 2000)
}

/** Spreadsheets count days from 30 December 1899. */
function dayOfSerial(serial: number): string | null {
  if (!(serial >= 61 && serial <= 110_000)) return null
  return new Date(Math.round((serial - 25_569) * 86_400_000)).toISOString().slice(0, 10)
}

const yearFirst = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T\s].*)?$/
const dayThenName = /^(\d{1,2})[ \-/]([a-z]{3,})[ \-/,]+(\d{2,4})$/i
const nameThenDay = /^([a-z]{3,})[ \-/]+(\d{1,2})(?:st|nd|rd|th)?[ \-/,]+(\d{2,4})$/i
const allNumbers = /^(\d{1,2})[-/.](\d{1,2})[-/.](\d{2,4})$/
/** "31122026", as some ledgers export it. */
const joined = /^(\d\d)(\d\d)((?:19|20)\d\d)$/
const withoutYear = /^(\d{1,2})\.(\d{1,2})\.$/

/**
 * The day that a cell of an export shows, as "2024-03-04", or null where it shows none. For "1.3." the heading
 * of the sheet names the year.
 */
export function parseMigrationDate(
  value: unknown,
  order: DateOrder,
  yearAbove?: number,
): string | null {
  if (typeof value === 'number') return dayOfSerial(value)
  if (value instanceof Date) {
    return Number.isNaN(value.getTime())
      ? null
      : dayFrom(value.getFullYear(), value.getMonth() + 1, value.getDate())
  }
  const text = typeof value === 'string' ? value.trim() : ''
  if (!text) return null
  const bySerial = /^\d{5,6}$/.test(text) && dayOfSerial(Number(text))
  if (bySerial) return bySerial

  const iso = yearFirst.exec(text)
  if (iso) return dayFrom(Number(iso[1]), Number(iso[2]), Number(iso[3]))
  const [, day = '', name = '', year = ''] = dayThenName.exec(text) ?? []
  if (monthOf(name)) return dayFrom(yearOf(year), monthOf(name), Number(day))
  const [, word = '', date = '', inYear = ''] = nameThenDay.exec(text) ?? []
  if (monthOf(word)) return dayFrom(yearOf(inYear), monthOf(word), Number(date))

  const [, dayOnly, monthOnly] = withoutYear.exec(text) ?? []
  if (dayOnly) return yearAbove ? dayFrom(yearAbove, Number(monthOnly), Number(dayOnly)) : null

  const [, first, second, last = ''] = allNumbers.exec(text) ?? joined.exec(text) ?? []
  if (!first) return null
  const dayFirst = dayFrom(yearOf(last), Number(second), Number(first))
  const monthFirst = dayFrom(yearOf(last), Number(first), Number(second))
  if (dayFirst && monthFirst) return order === 'mdy' ? monthFirst : dayFirst
  return dayFirst ?? monthFirst
}

/**
 * The amount that a cell shows, or null where it shows none for certain. Where a text alone doesn't tell
 * ("1.500"), the mark that the whole file uses decides.
 */
export function parseMigrationNumber(value: unknown, decimal?: DecimalMark): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  // Spreadsheets and web pages write a real minus sign.
  const text = typeof value === 'string' ? value.trim().replace(/[−–]/g, '-') : ''
  const bracketed = /^\((.*)\)$/.exec(text)?.[1]
  let body = (bracketed ?? text)
    // The point of a shortened currency is no decimal one: "Rs.500".
    .replace(/\p{L}+\./gu, '')
    .replace(/[^\d.,+-]/g, '')
    // Some ledgers write the sign behind the cents: "1.234,56-".
    .replace(/^([\d.,]+[.,]\d\d)-$/, '-$1')
  if (!body || body === '-' || body === '+') return null
  const isNegative = bracketed !== undefined || body.startsWith('-')
  body = body.replace(/^[+-]/, '')

  const [comma, point] = [body.lastIndexOf(','), body.lastIndexOf('.')]
  const isSingle = body.indexOf(',') === comma
  if (comma >= 0 && point >= 0) {
    body = comma > point ? body.replaceAll('.', '').replace(',', '.') : body.replaceAll(',', '')
  } else if (comma >= 0) {
    const isDecimal = isSingle && (decimal === ',' || /,\d{1,2}$/.test(body))
    body = isDecimal ? body.replace(',', '.') : body.replaceAll(',', '')
  } else if (decimal === ',' && /^\d{1,3}(\.\d{3})+$/.test(body)) {
    body = body.replaceAll('.', '')
  }
  const number = /^(\d+\.?\d*|\.\d+)$/.test(body) ? Number(body) : Number.NaN
  if (!Number.isFinite(number)) return null
  return isNegative && number !== 0 ? -number : number
}

const yes = ['true', 'yes', 'y', '1', 'on', 'enabled', 'active']
const no = ['false', 'no', 'n', '0', 'off', 'disabled', 'inactive']

export function parseMigrationBoolean(value: unknown): boolean | null {
  if (typeof value === 'boolean') return value
  const text = String(value ?? '')
    .trim()
    .toLowerCase()
  return yes.includes(text) ? true : no.includes(text) ? false : null
}

/** What a cell holds: its number or day where the spreadsheet stored one, else its text. */
export const cellValue = (cell: Cell | undefined): string | number =>
  typeof cell !== 'object' ? (cell ?? '') : 'date' in cell ? cell.date : cell.number

/** A cell as a name or number of a record. A number loses the look that its column gave it ("1,042"). */
export function cellText(cell: Cell | undefined): string {
  if (typeof cell !== 'object') return (cell ?? '').trim()
  const shown = cell.text.trim()
  if ('date' in cell) return shown
  // "0100" is an account's code.
  return /^0\d+$/.test(shown) ? shown : String(cell.number)
}

const daysInText =
  /\d{4}-\d{1,2}-\d{1,2}|\d{1,2}[-/.]\d{1,2}[-/.]\d{2,4}|[a-z]{3,9} \d{1,2}(?:st|nd|rd|th)?,? \d{4}|\d{1,2} [a-z]{3,9},? \d{4}/gi

/** The last day that the title of a report names: "As of December 31, 2026". */
export function dayInTitles(titles: readonly string[], order: DateOrder): string | null {
  const found = titles.flatMap((title) => title.match(daysInText) ?? [])
  return found.map((text) => parseMigrationDate(text, order)).findLast(Boolean) ?? null
}
