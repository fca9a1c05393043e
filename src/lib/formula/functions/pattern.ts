/*
 * Writes a value as a pattern draws it. The pattern is split at its semicolons, and letters for
 * units of time decide whether the value is read as a date and written here. Otherwise it is read
 * as a number and handed to `formatNumber`, while text that is no number goes into the part kept
 * for texts.
 */
import {
  clockOf,
  type FormulaDate,
  type FormulaValue,
  isFormulaDate,
  isFormulaError,
  toDate,
  toNumber,
  toText,
} from '../values.ts'
import { formatNumber, withoutLooks } from './numberPattern.ts'

const namePart = (date: Date, options: Intl.DateTimeFormatOptions) =>
  date.toLocaleDateString('en-US', { ...options, timeZone: 'UTC' })

const two = (value: number) => String(value).padStart(2, '0')

const dateParts = /\[h+\]|\[m+\]|\[s+\]|y+|m+|d+|h+|s+|am\/pm|"[^"]*"|\\./gi

const unitsOfDay: Record<string, number> = { h: 24, m: 1440, s: 86_400 }

/**
 * "yyyy-mm-dd", "d mmm yyyy" or "h:mm am/pm". An m after hours or before seconds means minutes, and "[h]" all
 * hours, also those of whole days.
 */
function formatDate(value: FormulaDate, pattern: string): string {
  const date = clockOf(value)
  const isTwelve = /am\/pm/i.test(pattern)
  // The last unit written, which decides whether a following m means minutes. It relies on replace
  // working from left to right.
  let before = ''
  return pattern.replace(dateParts, (part, at: number) => {
    if (part.startsWith('"')) return part.slice(1, -1)
    if (part.startsWith('\\')) return part.slice(1)
    if (part.startsWith('[')) {
      before = part[1]!.toLowerCase()
      // Rounding to whole seconds first keeps a binary remainder from losing an hour: a serial of
      // 1.5 is 129600 seconds, and "[h]" writes 36.
      const passed = Math.floor(Math.round(value.serial * 86_400) / (86_400 / unitsOfDay[before]!))
      return String(passed).padStart(part.length - 2, '0')
    }
    const key = part.toLowerCase()
    // In "mm:ss" only signs other than letters stand before the s, so mm is minutes. In
    // "yyyy-mm-dd" neither test holds, and it is the month.
    const isMinute =
      key[0] === 'm' &&
      key.length < 3 &&
      (before === 'h' || /^[^a-z]*s/i.test(pattern.slice(at + part.length)))
    before = key[0]!
    const figure = (number: number) => (key.length > 1 ? two(number) : String(number))
    if (key === 'am/pm') return date.getUTCHours() < 12 ? 'AM' : 'PM'
    if (key[0] === 'y')
      return key.length > 2
        ? String(date.getUTCFullYear()).padStart(4, '0')
        : two(date.getUTCFullYear() % 100)
    // Midnight and noon both leave 0, which a twelve-hour clock shows as 12.
    if (key[0] === 'h') return figure(isTwelve ? date.getUTCHours() % 12 || 12 : date.getUTCHours())
    if (key[0] === 's') return figure(date.getUTCSeconds())
    if (isMinute) return figure(date.getUTCMinutes())
    if (key[0] === 'm') {
      if (key.length < 3) return figure(date.getUTCMonth() + 1)
      const name = namePart(date, { month: key.length === 3 ? 'short' : 'long' })
      return key.length === 5 ? name[0]! : name
    }
    if (key.length < 3) return figure(date.getUTCDate())
    return namePart(date, { weekday: key.length === 3 ? 'short' : 'long' })
  })
}

/** For positive numbers, negative ones, zero and texts. One that is left empty, as in "0;;", writes nothing. */
function partsOf(pattern: string): string[] {
  const parts = ['']
  // Quoted text and escaped signs match as a whole, so a semicolon inside them doesn't split the
  // pattern.
  for (const sign of pattern.match(/"[^"]*"|\\.|./gs) ?? []) {
    if (sign === ';') parts.push('')
    else parts[parts.length - 1] += sign
  }
  return parts
}

const isDatePattern = (pattern: string) =>
  /[ymdhs]/i.test(withoutLooks(pattern).replace(/"[^"]*"|\\.|_./g, ''))

/** A value in the form that a pattern draws. */
export function formatValue(value: FormulaValue, pattern: string): FormulaValue {
  if (typeof value === 'boolean') return toText(value)
  const parts = partsOf(pattern)
  if (isDatePattern(pattern)) {
    const date = toDate(value)
    return isFormulaError(date) ? date : formatDate(date, withoutLooks(parts[0]!))
  }
  const number = isFormulaDate(value) ? value.serial : toNumber(value)
  const text = parts[3] ?? (parts.length === 1 && pattern.includes('@') ? pattern : undefined)
  // A lone pattern with "@" takes numbers too: 5 in "@ pcs" becomes "5 pcs". A fourth part is used
  // only for what isn't a number.
  if (isFormulaError(number) || (text && parts.length === 1)) {
    return text === undefined
      ? toText(value)
      : text.replaceAll('"', '').replaceAll('@', toText(value))
  }
  return formatNumber(number, parts)
}
