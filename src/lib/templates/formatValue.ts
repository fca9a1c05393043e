import { format as formatDay, parseISO } from 'date-fns'
import { readDay } from '#lib/day.ts'
import { isObject, readFilled } from '#lib/read.ts'
import type { TemplateVariable, VariableKind } from './variable.ts'
import { yesOrNo } from './yesAndNo.ts'

export interface FormatOptions {
  locale?: string
  /** In which months are named and switches say yes or no, where the locale is only how figures are written. */
  language?: string
  currencyCode?: string
  /** How the company writes days, such as "dd/MM/yyyy", where a text doesn't ask for the long form. */
  dateFormat?: string
  /** Asks for a kind, and for more after a colon: "currency:eur", "date:long". */
  formatHint?: string | null
}

const usualLocale = 'en-US'

const plain = (value: unknown): string => {
  if (Array.isArray(value)) return value.map(plain).join(', ')
  return isObject(value) ? JSON.stringify(value) : String(value ?? '')
}

/** The number that a value reads as, written with a point; blank texts are none. */
export function readFinite(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

/** Prices per share keep all their digits; everything else has cents at most. */
export function formatVariableCurrency(
  value: unknown,
  locale = usualLocale,
  currencyCode = 'USD',
  isExact = false,
): string {
  const { amount, currency } = isObject(value) ? value : { amount: value, currency: undefined }
  const number = readFinite(amount)
  if (number === undefined) return plain(isObject(value) ? amount : value)
  const code = readFilled(currency) ?? currencyCode
  const digits = { maximumFractionDigits: isExact ? 10 : 2 }
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency: code, ...digits }).format(
      number,
    )
  } catch {
    return `${code} ${new Intl.NumberFormat(locale, digits).format(number)}`
  }
}

function formatNumber(value: unknown, locale: string): string {
  const number = readFinite(value)
  if (number === undefined) return plain(value)
  return new Intl.NumberFormat(locale, { maximumFractionDigits: 10 }).format(number)
}

/** 20 is twenty percent. */
function formatPercent(value: unknown, locale: string): string {
  const number = readFinite(value)
  if (number === undefined) return plain(value)
  const style = { style: 'unit', unit: 'percent', maximumFractionDigits: 4 } as const
  return new Intl.NumberFormat(locale, style).format(number)
}

/** A contract in English has a February, also where the company writes 1.234,56. */
const wordsIn = (locale: string, language: string | undefined) =>
  !language || locale.startsWith(language) ? locale : language

const lengths = ['full', 'long', 'medium', 'short'] as const

function formatDate(value: unknown, locale: string, pattern = '', usualPattern = ''): string {
  const day = readDay(value)
  if (!day) return plain(value)
  const length = lengths.find((name) => name === pattern)
  // A day has no time zone, so it is written as the day that it is in UTC.
  const inWords = (dateStyle: (typeof lengths)[number]) =>
    new Intl.DateTimeFormat(locale, { dateStyle, timeZone: 'UTC' }).format(new Date(day))
  if (length) return inWords(length)
  const written = pattern || usualPattern
  // Patterns name months in English.
  if (!written || (written.includes('MMM') && !locale.startsWith('en'))) return inWords('long')
  try {
    return formatDay(parseISO(day), written)
  } catch {
    return inWords('long')
  }
}

/** A count of months, or an amount with its unit. */
function formatDuration(value: unknown, locale: string): string {
  const { amount, unit } = isObject(value) ? value : { amount: value, unit: 'months' }
  const number = readFinite(amount)
  if (number === undefined) return plain(value)
  const name = (readFilled(unit) ?? 'months').replace(/s$/, '')
  return `${formatNumber(number, locale)} ${name}${number === 1 ? '' : 's'}`
}

/** A yes as people and lists write it. */
export const isYes = (value: unknown) =>
  value === true || /^(true|yes|1)$/i.test(plain(value).trim())

/** A value as it stands in a document. */
export function formatVariableValue(
  definition: TemplateVariable | undefined,
  value: unknown,
  options: FormatOptions = {},
): string {
  const { locale = usualLocale, language, currencyCode = 'USD', dateFormat, formatHint } = options
  const [asked = '', argument] = formatHint?.split(/:(.*)/s) ?? []
  const kinds: VariableKind[] = ['currency', 'number', 'percent', 'date', 'boolean']
  const hinted = kinds.find((name) => name === asked)
  const kind = hinted ?? definition?.variable_type ?? 'string'
  switch (kind) {
    case 'currency': {
      const code = hinted && argument ? argument.toUpperCase() : currencyCode
      return formatVariableCurrency(value, locale, code, definition?.isExact)
    }
    case 'number':
      return formatNumber(value, locale)
    case 'percent':
      return formatPercent(value, locale)
    case 'date':
      return formatDate(
        value,
        wordsIn(locale, language),
        hinted ? argument : (formatHint ?? ''),
        dateFormat,
      )
    case 'duration':
      return formatDuration(value, locale)
    case 'boolean':
      return yesOrNo(isYes(value), language)
    case 'address':
      // As one line, since it stands within a sentence.
      return plain(value)
        .split('\n')
        .map((line) => line.trim().replace(/,$/, ''))
        .filter(Boolean)
        .join(', ')
    case 'party':
      return isObject(value) ? plain(value.name) : plain(value)
    default:
      return plain(value)
  }
}
