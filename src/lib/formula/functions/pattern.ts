import {
  calendarOf,
  type FormulaDate,
  type FormulaValue,
  isFormulaDate,
  isFormulaError,
  toDate,
  toNumber,
  toText,
} from '../values.ts'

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
  const date = calendarOf(value)
  const isTwelve = /am\/pm/i.test(pattern)
  let before = ''
  return pattern.replace(dateParts, (part, at: number) => {
    if (part.startsWith('"')) return part.slice(1, -1)
    if (part.startsWith('\\')) return part.slice(1)
    if (part.startsWith('[')) {
      before = part[1]!.toLowerCase()
      const passed = Math.floor(Math.round(value.serial * 86_400) / (86_400 / unitsOfDay[before]!))
      return String(passed).padStart(part.length - 2, '0')
    }
    const key = part.toLowerCase()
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
    if (key[0] === 'h') return figure(isTwelve ? date.getUTCHours() % 12 || 12 : date.getUTCHours())
    if (key[0] === 's') return figure(date.getUTCSeconds())
    if (isMinute) return figure(date.getUTCMinutes())
    if (key[0] === 'm') {
      if (key.length < 3) return figure(date.getUTCMonth() + 1)
      return namePart(date, { month: key.length === 3 ? 'short' : 'long' })
    }
    if (key.length < 3) return figure(date.getUTCDate())
    return namePart(date, { weekday: key.length === 3 ? 'short' : 'long' })
  })
}

/**
 * "0.00", "#,##0" or "0%", with other signs around them as they stand. Negative numbers and zero can have
 * patterns of their own: "0.00;(0.00);-".
 */
function formatNumber(value: number, patterns: string): string {
  // One that is left empty, as in "0;;", writes nothing.
  const parts = ['']
  for (const sign of patterns.match(/"[^"]*"|\\.|./gs) ?? []) {
    if (sign === ';') parts.push('')
    else parts[parts.length - 1] += sign
  }
  const [positive = '', negative, zero] = parts
  if (value < 0 && negative !== undefined) return writeFigures(-value, negative)
  return writeFigures(value, value === 0 && zero !== undefined ? zero : positive)
}

function writeFigures(value: number, pattern: string): string {
  const figures = /[#0,]*[#0](?:\.[#0]+)?/.exec(pattern)
  if (!figures) return pattern.replace(/["\\]/g, '')
  const [whole = '', fraction = ''] = figures[0].split('.')
  const rest = (part: string) => part.replace(/["\\]/g, '')
  const before = rest(pattern.slice(0, figures.index))
  const after = pattern.slice(figures.index + figures[0].length)
  const [power, sign = '', places = ''] = /^E([+-])(0+)/i.exec(after) ?? []
  if (power) {
    const [digits, exponent] = value.toExponential(fraction.length).split('e')
    const size = exponent!.slice(1).padStart(places.length, '0')
    const shownSign = exponent!.startsWith('-') ? '-' : sign === '+' ? '+' : ''
    return `${before}${digits}E${shownSign}${size}${rest(after.slice(power.length))}`
  }
  // A comma behind the figures shows thousands, two of them millions.
  const thousands = /^,*/.exec(after)![0].length
  const shown = (pattern.includes('%') ? value * 100 : value) / 1000 ** thousands
  const text = Math.abs(shown).toLocaleString('en-US', {
    useGrouping: whole.includes(','),
    minimumIntegerDigits: Math.min(21, whole.replace(/[^0]/g, '').length || 1),
    minimumFractionDigits: Math.min(20, fraction.replace(/#/g, '').length),
    maximumFractionDigits: Math.min(20, fraction.length),
  })
  const minus = shown < 0 && /[1-9]/.test(text) ? '-' : ''
  return `${minus}${before}${text}${rest(after.slice(thousands))}`
}

/** A value in the form that a pattern draws. */
export function formatValue(value: FormulaValue, pattern: string): FormulaValue {
  const isDatePattern = /[ymdhs]/i.test(pattern.replace(/"[^"]*"|\\./g, ''))
  if (isDatePattern) {
    const date = toDate(value)
    return isFormulaError(date) ? date : formatDate(date, pattern)
  }
  const number = isFormulaDate(value) ? value.serial : toNumber(value)
  return isFormulaError(number) ? toText(value) : formatNumber(number, pattern)
}
