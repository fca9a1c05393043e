import {
  type Notation,
  notationChoices,
  notationOf,
  readNotation,
  usualNotation,
} from '../notation.ts'
import { readBoolean, readList, readObject, readOneOf, readText } from '../read.ts'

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
  ...notationChoices,
} as const

export interface LocaleSettings extends Notation {
  /** Of its papers. */
  language: keyof typeof localeChoices.language
  timezone: string
  working_days: number[]
  rtl_preview: boolean
}

export const localeDefaults: LocaleSettings = {
  ...usualNotation,
  language: 'system',
  timezone: new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC',
  working_days: [1, 2, 3, 4, 5],
  rtl_preview: false,
}

/**
 * A company's stored formats, made whole. The database keeps those that all of its workspace share as the
 * workspace has them, so that papers, letters and reports need the company alone.
 */
export function readLocaleSettings(stored: unknown): LocaleSettings {
  const from = readObject(stored)
  const languages = Object.keys(localeChoices.language) as LocaleSettings['language'][]
  return {
    ...readNotation(stored),
    language: readOneOf(from.language, languages, localeDefaults.language),
    timezone: readText(from.timezone, '') || localeDefaults.timezone,
    working_days: Array.isArray(from.working_days)
      ? readList(from.working_days).filter((day) => typeof day === 'number')
      : localeDefaults.working_days,
    rtl_preview: readBoolean(from.rtl_preview, false),
  }
}

const marks: Record<LocaleSettings['number_format'], readonly [group: string, decimal: string]> = {
  '1,234.56': [',', '.'],
  '1.234,56': ['.', ','],
  '1 234,56': [' ', ','],
  "1'234.56": ["'", '.'],
  '12,34,567.89': [',', '.'],
}

/** What the settings page shows of a choice of formats, on one amount and one moment. */
export function localePreview(locale: Notation, symbol: string) {
  const [group, decimal] = marks[locale.number_format] ?? marks['1,234.56']
  const groups = locale.number_format === '12,34,567.89' ? ['12', '34', '567'] : ['1', '234', '567']
  const numStr = `${groups.join(group)}${decimal}89`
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
  return {
    ...(name in localeChoices.language && { language: name as LocaleSettings['language'] }),
    ...notationOf(name),
  }
}
