import { currencyDigits } from '#lib/currency.ts'
import { readDay } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'

/**
 * The device's own way to write, but for languages that run from right to left: in these pages, which don't,
 * their dates and amounts would stand in the wrong order.
 */
const ownLocale = (language = navigator.language): string | undefined =>
  /^(ar|ckb|dv|fa|he|iw|ps|sd|ug|ur|yi)\b/i.test(language) ? 'en-GB' : undefined

/** Dollars read the same everywhere; other money is written as the reader's device does. */
const localeOf = (currency: string) => (currency === 'USD' ? 'en-US' : ownLocale())

function money(amount: number, currency: string, least: number, most: number): string {
  const digits = { minimumFractionDigits: least, maximumFractionDigits: most }
  const locale = localeOf(currency)
  try {
    return new Intl.NumberFormat(locale, { style: 'currency', currency, ...digits }).format(amount)
  } catch {
    return `${currency} ${new Intl.NumberFormat(locale, digits).format(amount)}`
  }
}

/** Without cents: "$12,500". */
export const amountText = (amount: number, currency: string): string =>
  money(roundTo(amount), currency, 0, 0)

/** Of one share, exact enough to check a total by: "$0.25", "$1.9263", "¥150". */
export const priceText = (price: number, currency: string): string =>
  money(price, currency, currencyDigits(currency), 4)

export const signedAmountText = (amount: number, currency: string): string =>
  (amount > 0 ? '+' : amount < 0 ? '\u2212' : '') + amountText(Math.abs(amount), currency)

export const countText = (count: number, locale = 'en-US'): string =>
  roundTo(count).toLocaleString(locale)

/** A calendar day in the device's own words; a missing one is a dash. */
export function dateText(date: string | null | undefined): string {
  const day = readDay(date)
  if (!day) return '—'
  return new Intl.DateTimeFormat(ownLocale(), { dateStyle: 'medium', timeZone: 'UTC' }).format(
    new Date(`${day}T00:00:00Z`),
  )
}

/** "fully_vested" as "Fully Vested". */
export const wordsText = (value: string): string =>
  value.replaceAll('_', ' ').replace(/(^|\s)\p{L}/gu, (letter) => letter.toUpperCase())
