import { normalizeCurrencyCode } from './currency.ts'
import { roundTo } from './number.ts'

export type NumberSystem = 'western' | 'indian'

export interface MoneyOptions {
  /** Shortened, with the code in front: "USD 1.2M". */
  compact?: boolean
  locale?: string
  numberSystem?: NumberSystem
}

export const shortUnits: Record<NumberSystem, { from: number; digits: number; unit: string }[]> = {
  western: [
    { from: 1e9, digits: 1, unit: 'B' },
    { from: 1e6, digits: 1, unit: 'M' },
    { from: 1e3, digits: 0, unit: 'K' },
  ],
  indian: [
    { from: 1e7, digits: 1, unit: 'Cr' },
    { from: 1e5, digits: 1, unit: 'L' },
    { from: 1e3, digits: 0, unit: 'K' },
  ],
}

/** All the digits that count, without grouping, exponent or floating-point dust. */
const plain = new Intl.NumberFormat('en-US', { useGrouping: false, maximumSignificantDigits: 15 })

function shorten(amount: number, system: NumberSystem): string {
  const step = shortUnits[system].find(({ from }) => amount >= from)
  if (!step) return plain.format(amount)
  return roundTo(amount / step.from, step.digits).toFixed(step.digits) + step.unit
}

// Making a formatter costs far more than using it, and a table formats thousands of amounts.
const formats = new Map<string, (amount: number) => string>()

function formatFor(locale: string, code: string): (amount: number) => string {
  const key = `${locale} ${code}`
  const known = formats.get(key)
  if (known) return known
  let format: (amount: number) => string
  try {
    format = new Intl.NumberFormat(locale, {
      style: 'currency',
      currency: code,
      maximumFractionDigits: 2,
    }).format
  } catch {
    const number = new Intl.NumberFormat(locale)
    format = (amount) => `${code} ${number.format(amount)}`
  }
  formats.set(key, format)
  return format
}

interface ShortOptions extends Omit<MoneyOptions, 'compact'> {
  /** For the marks of an axis: "$1.5K", where a text says "$2K", and "$3K". */
  isMark?: boolean
}

/** Shortened as the locale writes amounts: "$1.2M". Below a thousand it is the whole amount. */
export function shortCurrencyValue(
  amount: number,
  currency: string,
  { locale = 'en-US', numberSystem = 'western', isMark }: ShortOptions = {},
): string {
  const step = shortUnits[numberSystem].find(({ from }) => Math.abs(amount) >= from)
  const code = normalizeCurrencyCode(currency)
  if (!step || !code) {
    const whole = formatCurrencyValue(amount, currency, { locale, numberSystem })
    return isMark ? withoutEmptyDecimals(whole) : whole
  }
  const most = isMark ? 2 : step.digits
  const digits = { minimumFractionDigits: isMark ? 0 : step.digits, maximumFractionDigits: most }
  const parts = new Intl.NumberFormat(locale, { style: 'currency', currency: code, ...digits })
    .formatToParts(roundTo(amount / step.from, most))
    .map(({ type, value }) => ({ value, isFigure: type === 'integer' || type === 'fraction' }))
  const last = parts.findLastIndex(({ isFigure }) => isFigure)
  return parts.map(({ value }, i) => (i === last ? value + step.unit : value)).join('')
}

export function formatCurrencyValue(
  amount: number,
  currency: string,
  { compact = false, locale = 'en-US', numberSystem = 'western' }: MoneyOptions = {},
): string {
  const code = normalizeCurrencyCode(currency) ?? currency
  return compact ? `${code} ${shorten(amount, numberSystem)}` : formatFor(locale, code)(amount)
}

/** "12.50", or "184.737" where it has thousandths, for texts and files that name no currency. */
export function amountText(amount: number): string {
  const text = roundTo(amount, 3).toFixed(3)
  return text.endsWith('0') ? text.slice(0, -1) : text
}

/** For the marks of an axis: "$90M" and "$0" where the full text is "$90.0M" and "$0.00". */
export const withoutEmptyDecimals = (amount: string): string => amount.replace(/[.,]00?(?!\d)/, '')
