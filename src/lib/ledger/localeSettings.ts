import { bookedDigits, currencySymbolFor } from '../currency.ts'
import { readBoolean, readList, readNumber, readObject, readText } from '../read.ts'

/** What a company can say of how it writes things, each with its words on the settings page. */
export const localeChoices = {
  language: {
    system: 'System default',
    'en-US': 'English (US)',
    'en-GB': 'English (UK)',
    'fr-FR': 'French (France)',
    'de-DE': 'German',
    'es-ES': 'Spanish (Spain)',
    'es-MX': 'Spanish (Mexico)',
    'pt-BR': 'Portuguese (Brazil)',
    'it-IT': 'Italian',
    'nl-NL': 'Dutch',
    'sv-SE': 'Swedish',
    'ja-JP': 'Japanese',
    'zh-CN': 'Chinese (Simplified)',
    'zh-TW': 'Chinese (Traditional)',
    'ko-KR': 'Korean',
    'hi-IN': 'Hindi',
    'ar-SA': 'Arabic (Saudi Arabia)',
    'he-IL': 'Hebrew',
    'tr-TR': 'Turkish',
    'ru-RU': 'Russian',
    'pl-PL': 'Polish',
  },
  date_format: {
    'MM/dd/yyyy': '12/31/2026 (MM/DD/YYYY)',
    'dd/MM/yyyy': '31/12/2026 (DD/MM/YYYY)',
    'yyyy-MM-dd': '2026-12-31 (YYYY-MM-DD)',
    'dd MMM yyyy': '31 Dec 2026',
    'MMM d, yyyy': 'Dec 31, 2026',
  },
  time_format: { 'h:mm a': '1:30 PM (12-hour)', 'HH:mm': '13:30 (24-hour)' },
  number_format: {
    '1,234.56': '1,234.56  (comma / dot)',
    '1.234,56': '1.234,56  (dot / comma)',
    '1 234,56': '1 234,56  (space / comma)',
    "1'234.56": "1'234.56  (Swiss)",
  },
  negative_style: { minus: '-1,234.56', paren: '(1,234.56)', red: '1,234.56  (red)' },
  currency_position: {
    prefix: '$1,234.56  (prefix)',
    prefix_space: '$ 1,234.56',
    suffix: '1,234.56$  (suffix)',
    suffix_space: '1,234.56 $',
  },
} as const

type ChosenFormats = {
  [Field in keyof typeof localeChoices]: keyof (typeof localeChoices)[Field]
}

export interface LocaleSettings extends ChosenFormats {
  timezone: string
  /** 0 is Sunday. */
  first_day_of_week: number
  working_days: number[]
  rtl_preview: boolean
}

export const localeDefaults: LocaleSettings = {
  language: 'system',
  date_format: 'MM/dd/yyyy',
  time_format: 'h:mm a',
  number_format: '1,234.56',
  negative_style: 'minus',
  currency_position: 'prefix',
  timezone: new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC',
  first_day_of_week: 1,
  working_days: [1, 2, 3, 4, 5],
  rtl_preview: false,
}

/** A company's stored formats, made whole. */
export function readLocaleSettings(stored: unknown): LocaleSettings {
  const from = readObject(stored)
  const chosen = Object.entries(localeChoices).map(([field, options]) => {
    const own = from[field]
    const isKnown = typeof own === 'string' && own in options
    return [field, isKnown ? own : localeDefaults[field as keyof ChosenFormats]]
  })
  return {
    ...(Object.fromEntries(chosen) as ChosenFormats),
    timezone: readText(from.timezone, '') || localeDefaults.timezone,
    first_day_of_week: readNumber(from.first_day_of_week, localeDefaults.first_day_of_week),
    working_days: Array.isArray(from.working_days)
      ? readList(from.working_days).filter((day) => typeof day === 'number')
      : localeDefaults.working_days,
    rtl_preview: readBoolean(from.rtl_preview, false),
  }
}

/** A locale that writes figures in each of the ways. */
export const numberLocales: Record<LocaleSettings['number_format'], string> = {
  '1,234.56': 'en-US',
  '1.234,56': 'de-DE',
  '1 234,56': 'fr-FR',
  "1'234.56": 'de-CH',
}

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

/** Puts the sign of a currency where the company wants it. */
function placeSymbol(
  figure: string,
  symbol: string,
  position: LocaleSettings['currency_position'],
  space = ' ',
): string {
  // A code in letters would run into the figure.
  const isSpaced = position.endsWith('_space') || /\p{L}$/u.test(symbol)
  const between = isSpaced ? space : ''
  return position.startsWith('prefix')
    ? `${symbol}${between}${figure}`
    : `${figure}${between}${symbol}`
}

/** The most places that quantities, rates and prices per piece are kept with. */
const mostPlaces = 6

/** A quantity, a rate or a percentage as the company writes it, with the places it has or so many. */
export const writeFigure = (
  value: number,
  { number_format }: Pick<LocaleSettings, 'number_format'>,
  places?: number,
): string =>
  figureFormat(numberLocales[number_format], places ?? 0, places ?? mostPlaces).format(value)

/** The same as `writeMoney`, but for a price per piece, which can have parts of a cent. */
export const writePrice = (
  amount: number,
  currency: string,
  locale: Parameters<typeof writeMoney>[2],
): string => writeMoney(amount, currency, locale, mostPlaces)

/**
 * An amount as the company writes it. What it shows in red keeps its minus sign here, since a text has no
 * colour and would turn a loss into a gain.
 */
export function writeMoney(
  amount: number,
  currency: string,
  {
    number_format,
    negative_style,
    currency_position,
  }: Pick<LocaleSettings, 'number_format' | 'negative_style' | 'currency_position'>,
  most?: number,
): string {
  const digits = bookedDigits(currency)
  const figure = figureFormat(numberLocales[number_format], digits, most).format(Math.abs(amount))
  const text = placeSymbol(figure, currencySymbolFor(currency), currency_position, '\u00a0')
  if (amount >= 0 || !/[1-9]/.test(figure)) return text
  return negative_style === 'paren' ? `(${text})` : `-${text}`
}

const marks: Record<LocaleSettings['number_format'], readonly [group: string, decimal: string]> = {
  '1,234.56': [',', '.'],
  '1.234,56': ['.', ','],
  '1 234,56': [' ', ','],
  "1'234.56": ["'", '.'],
}

/** What the settings page shows of a choice of formats, on one amount and one moment. */
export function localePreview(locale: LocaleSettings, symbol: string) {
  const [group, decimal] = marks[locale.number_format] ?? marks['1,234.56']
  const numStr = `${['1', '234', '567'].join(group)}${decimal}89`
  const signs = { paren: `(${numStr})`, minus: `-${numStr}`, red: numStr }
  const [before, after] = {
    prefix: [symbol, ''],
    prefix_space: [`${symbol} `, ''],
    suffix: ['', symbol],
    suffix_space: ['', ` ${symbol}`],
  }[locale.currency_position]
  return {
    numStr,
    withSign: signs[locale.negative_style],
    money: `${before}${numStr}${after}`,
    date: locale.date_format
      .replace('yyyy', '2026')
      .replace('MMM', 'Dec')
      .replace('MM', '12')
      .replace('dd', '31')
      .replace('d', '31'),
    time: locale.time_format === 'HH:mm' ? '13:30' : '1:30 PM',
  }
}

/** Where companies write in another language than most people speak. */
const businessLanguages: Record<string, string> = {
  IN: 'en',
  PK: 'en',
  PH: 'en',
  KE: 'en',
  TZ: 'en',
}

/** How companies in a country write things, as the platform knows it. */
export function localeOfCountry(country: string): Partial<LocaleSettings> {
  const spoken = new Intl.Locale(`und-${country}`).maximize().language
  const name = `${businessLanguages[country] ?? spoken}-${country}`
  const tag = `${name}-u-nu-latn`
  const money = new Intl.NumberFormat(tag, { style: 'currency', currency: 'EUR' }).formatToParts(
    1234567.89,
  )
  const partOf = (type: string) => money.find((part) => part.type === type)?.value ?? ''
  const group = partOf('group')
  const number_format =
    partOf('decimal') === '.'
      ? /['’]/.test(group)
        ? "1'234.56"
        : '1,234.56'
      : group === '.'
        ? '1.234,56'
        : '1 234,56'
  const isAfter = money.findIndex(({ type }) => type === 'currency') > 0
  const isSpaced = money.some(({ type, value }) => type === 'literal' && /\s/.test(value))
  const moment = new Intl.DateTimeFormat(tag, {
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: 'numeric',
  })
  const first = moment
    .formatToParts(new Date(0))
    .find(({ type }) => ['year', 'month', 'day'].includes(type))?.type
  return {
    ...(name in localeChoices.language && { language: name as LocaleSettings['language'] }),
    number_format,
    currency_position: isAfter
      ? isSpaced
        ? 'suffix_space'
        : 'suffix'
      : isSpaced
        ? 'prefix_space'
        : 'prefix',
    date_format: first === 'year' ? 'yyyy-MM-dd' : first === 'month' ? 'MM/dd/yyyy' : 'dd/MM/yyyy',
    time_format: moment.resolvedOptions().hour12 ? 'h:mm a' : 'HH:mm',
  }
}
