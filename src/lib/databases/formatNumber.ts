import { roundTo } from '#lib/number.ts'
import { pageFigures } from '#lib/pageNotation.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'

export interface NumberFormat {
  format?: string
  currencySymbol?: string
  decimalPlaces?: number
}

/** The settings that a column keeps for its numbers. */
export function numberFormat(options: unknown): NumberFormat {
  const { format, currencySymbol, decimalPlaces } = readObject(options)
  return {
    format: readText(format, 'number'),
    currencySymbol: readText(currencySymbol, ''),
    ...(typeof decimalPlaces === 'number' && {
      decimalPlaces: Math.min(20, Math.max(0, Math.trunc(readNumber(decimalPlaces, 0)))),
    }),
  }
}

const formatters = new Map<number, (value: number) => string>()

/** Grouped, as in 1,234.50, with halves away from zero on the digits that people see. */
function grouped(value: number, digits: number): string {
  let formatter = formatters.get(digits)
  if (!formatter) {
    formatter = pageFigures({
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    })
    formatters.set(digits, formatter)
  }
  return formatter(roundTo(Math.abs(value), digits))
}

/** A number by its column's settings: -$12.50, 45% (never scaled), or 4 for 3.7 without any. */
export function formatNumberValue(
  value: unknown,
  { format = 'number', currencySymbol, decimalPlaces }: NumberFormat = {},
): string {
  if (value === null || value === undefined || value === '') return ''
  const number = Number(value)
  if (Number.isNaN(number)) return String(value)
  const text = grouped(number, decimalPlaces ?? (format === 'currency' ? 2 : 0))
  const sign = number < 0 && /[1-9]/.test(text) ? '-' : ''
  if (format === 'currency') return `${sign}${currencySymbol || '$'}${text}`
  return format === 'percent' ? `${sign}${text}%` : `${sign}${text}`
}
