import { bookedDigits, currencySymbolFor } from './currency.ts'
import { type Day, monthNames } from './day.ts'
import { shortUnits } from './money.ts'
import { roundTo } from './number.ts'
import { readNumber, readObject, readOneOf } from './read.ts'
import type { Conventions } from './tables/conventions.ts'

/** What a workspace can say of how it writes figures and days, each with its words on the settings pages. */
export const notationChoices = {
  number_format: {
    '1,234.56': '1,234.56  (comma / dot)',
    '1.234,56': '1.234,56  (dot / comma)',
    '1 234,56': '1 234,56  (space / comma)',
    "1'234.56": "1'234.56  (Swiss)",
    '12,34,567.89': '12,34,567.89  (lakh / crore)',
  },
  currency_position: {
    prefix: '$1,234.56  (prefix)',
    prefix_space: '$ 1,234.56',
    suffix: '1,234.56$  (suffix)',
    suffix_space: '1,234.56 $',
  },
  negative_style: { minus: '-1,234.56', paren: '(1,234.56)', red: '1,234.56  (red)' },
  date_format: {
    'MM/dd/yyyy': '12/31/2026 (MM/DD/YYYY)',
    'dd/MM/yyyy': '31/12/2026 (DD/MM/YYYY)',
    'dd.MM.yyyy': '31.12.2026 (DD.MM.YYYY)',
    'yyyy-MM-dd': '2026-12-31 (YYYY-MM-DD)',
    'dd MMM yyyy': '31 Dec 2026',
    'd MMM yyyy': '4 Dec 2026',
    'MMM d, yyyy': 'Dec 31, 2026',
  },
  time_format: { 'h:mm a': '1:30 PM (12-hour)', 'HH:mm': '13:30 (24-hour)' },
} as const

type Choices = typeof notationChoices
export type NotationChoice = keyof Choices

export type Notation = { [Choice in NotationChoice]: keyof Choices[Choice] } & {
  /** 0 is Sunday. */
  first_day_of_week: number
}

export const usualNotation: Notation = {
  number_format: '1,234.56',
  currency_position: 'prefix',
  negative_style: 'minus',
  date_format: 'MM/dd/yyyy',
  time_format: 'h:mm a',
  first_day_of_week: 1,
}

/** A stored notation, made whole. */
export function readNotation(stored: unknown): Notation {
  const from = readObject(stored)
  const chosen = Object.entries(notationChoices).map(([name, options]) => [
    name,
    readOneOf(from[name], Object.keys(options), usualNotation[name as NotationChoice]),
  ])
  return {
    ...(Object.fromEntries(chosen) as Notation),
    first_day_of_week: readNumber(from.first_day_of_week, usualNotation.first_day_of_week),
  }
}

/** A locale that writes figures in each of the ways. */
export const numberLocales: Record<Notation['number_format'], string> = {
  '1,234.56': 'en-US',
  '1.234,56': 'de-DE',
  '1 234,56': 'fr-FR',
  "1'234.56": 'de-CH',
  '12,34,567.89': 'en-IN',
}

/** How what people type and paste is meant. */
export const conventionsOf = ({ number_format, date_format }: Notation): Conventions => ({
  decimal: number_format.endsWith(',56') ? ',' : '.',
  dayOrder: date_format.startsWith('M') ? 'month-first' : 'day-first',
})

/** How people write who have chosen a language and country, as the platform knows it. */
export function notationOf(tag: string): Notation {
  const latin = `${new Intl.Locale(tag).baseName}-u-nu-latn`
  const money = new Intl.NumberFormat(latin, { style: 'currency', currency: 'EUR' }).formatToParts(
    1234567.89,
  )
  const partOf = (type: string) => money.find((part) => part.type === type)?.value ?? ''
  const group = partOf('group')
  const isSpaced = money.some(({ type, value }) => type === 'literal' && /\s/.test(value))
  const isAfter = money.findIndex(({ type }) => type === 'currency') > 0
  const moment = new Intl.DateTimeFormat(latin, {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: 'numeric',
  })
  const parts = moment.formatToParts(new Date(0))
  const first = parts.find(({ type }) => ['year', 'month', 'day'].includes(type))?.type
  const hasDots = parts.find(({ type }) => type === 'literal')?.value.startsWith('.')
  const place = isAfter ? 'suffix' : 'prefix'
  return {
    ...usualNotation,
    number_format:
      partOf('decimal') === '.'
        ? /['’]/.test(group)
          ? "1'234.56"
          : partOf('integer').length === 2
            ? '12,34,567.89'
            : '1,234.56'
        : group === '.'
          ? '1.234,56'
          : '1 234,56',
    currency_position: isSpaced ? `${place}_space` : place,
    date_format:
      first === 'year'
        ? 'yyyy-MM-dd'
        : first === 'month'
          ? 'MM/dd/yyyy'
          : hasDots
            ? 'dd.MM.yyyy'
            : 'dd/MM/yyyy',
    time_format: moment.resolvedOptions().hour12 ? 'h:mm a' : 'HH:mm',
  }
}

// Making a formatter costs far more than using it.
const figures = new Map<string, Intl.NumberFormat>()

function figureFormat(locale: string, digits: number, most = digits): Intl.NumberFormat {
  const key = `${locale} ${digits} ${most}`
  const known = figures.get(key)
  if (known) return known
  const format = new Intl.NumberFormat(locale, {
    minimumFractionDigits: digits,
    maximumFractionDigits: most,
  })
  figures.set(key, format)
  return format
}

/** Puts the sign of a currency where it belongs. */
function placeSymbol(figure: string, symbol: string, position: Notation['currency_position']) {
  // A code in letters would run into the figure.
  const isSpaced = position.endsWith('_space') || /\p{L}$/u.test(symbol)
  const between = isSpaced ? '\u00a0' : ''
  return position.startsWith('prefix')
    ? `${symbol}${between}${figure}`
    : `${figure}${between}${symbol}`
}

/** The most places that quantities, rates and prices per piece are kept with. */
const mostPlaces = 6

/** A quantity, a rate or a percentage, with the places it has or so many. */
export const writeFigure = (
  value: number,
  { number_format }: Pick<Notation, 'number_format'>,
  places?: number,
): string =>
  figureFormat(numberLocales[number_format], places ?? 0, places ?? mostPlaces).format(value)

type MoneyNotation = Pick<Notation, 'number_format' | 'negative_style' | 'currency_position'>

/**
 * An amount with the places of its currency, or so many. What is shown in red keeps its minus sign here, since a
 * text has no colour and would turn a loss into a gain.
 */
export function writeMoney(
  amount: number,
  currency: string,
  notation: MoneyNotation,
  { least = bookedDigits(currency), most = least }: { least?: number; most?: number } = {},
): string {
  const figure = figureFormat(numberLocales[notation.number_format], least, most)
  return withSign(amount, figure.format(Math.abs(amount)), currency, notation)
}

function withSign(
  amount: number,
  figure: string,
  currency: string,
  { currency_position, negative_style }: MoneyNotation,
): string {
  const text = placeSymbol(figure, currencySymbolFor(currency), currency_position)
  if (amount >= 0 || !/[1-9]/.test(figure)) return text
  return negative_style === 'paren' ? `(${text})` : `-${text}`
}

/** "$1.2M", where there is no room for more. Below a thousand it is the whole amount. */
export function writeShortMoney(amount: number, currency: string, notation: MoneyNotation): string {
  const system = notation.number_format === '12,34,567.89' ? 'indian' : 'western'
  const step = shortUnits[system].find(({ from }) => Math.abs(amount) >= from)
  if (!step) return writeMoney(amount, currency, notation)
  const figure = figureFormat(numberLocales[notation.number_format], step.digits)
  const short = figure.format(roundTo(Math.abs(amount) / step.from, step.digits)) + step.unit
  return withSign(amount, short, currency, notation)
}

/** The same for a price per piece, which can have parts of a cent. */
export const writePrice = (amount: number, currency: string, notation: MoneyNotation): string =>
  writeMoney(amount, currency, notation, { most: mostPlaces })

/** "04.05.2027", "May 4, 2027" and the like. */
export function writeDayAs(day: Day, format: Notation['date_format']): string {
  const [year = '', month = '', date = ''] = day.split('-')
  const parts: Record<string, string> = {
    yyyy: year,
    MMM: (monthNames[Number(month) - 1] ?? '').slice(0, 3),
    MM: month,
    dd: date,
    d: String(Number(date)),
  }
  return format.replace(/yyyy|MMM|MM|dd|d/g, (part) => parts[part]!)
}

/** "2:05 PM" or "14:05", from what a clock shows; with its seconds where they are given. */
export function writeTimeAs(
  [hours = 0, ...rest]: readonly number[],
  format: Notation['time_format'],
): string {
  const two = (part: number) => String(part).padStart(2, '0')
  if (format === 'HH:mm') return [hours, ...rest].map(two).join(':')
  return `${[hours % 12 || 12, ...rest.map(two)].join(':')} ${hours < 12 ? 'AM' : 'PM'}`
}
