import { currencyDigits } from '#lib/currency.ts'
import { dividedBy, exact, type Fraction, minus, times } from '#lib/fraction.ts'
import type { PricingItem } from '../../frame/pricingItem.ts'

/** Amounts have two decimals, or three where a coin is worth a thousandth, as with dinars. */
export const priceDigits = (currency: string) => Math.max(2, currencyDigits(currency))

/** Halves of a cent go up, away from zero: a credit is as large as the charge that it takes back. */
export function toCents({ over, under }: Fraction, digits = 2): bigint {
  const size = over < 0n ? -over : over
  const cents = (2n * 10n ** BigInt(digits) * size + under) / (2n * under)
  return over < 0n ? -cents : cents
}

const ofPercent = (percent: number) => dividedBy(exact(percent), exact(100))

/** What a line comes to, in cents. */
export const lineCents = (
  { quantity, unitPrice, discount }: PricingItem,
  digits?: number,
): bigint =>
  toCents(
    times(times(exact(quantity), exact(unitPrice)), minus(exact(1), ofPercent(discount))),
    digits,
  )

export const counts = ({ isOptional, selected }: PricingItem) => !isOptional || selected

/**
 * The sums below a price table, in cents. They are made of the amounts that stand in the table, so that
 * whoever adds those up gets the same.
 */
export function pricingTotals(items: readonly PricingItem[], taxRate: number, digits = 2) {
  const subtotal = items.filter(counts).reduce((sum, item) => sum + lineCents(item, digits), 0n)
  const before = { over: subtotal, under: 10n ** BigInt(digits) }
  const tax = toCents(times(before, ofPercent(taxRate)), digits)
  return { subtotal, tax, total: subtotal + tax }
}

/** As "$1,234.50". */
export function writeCents(cents: bigint, symbol: string, digits = 2): string {
  const size = cents < 0n ? -cents : cents
  const unit = 10n ** BigInt(digits)
  const whole = (size / unit).toLocaleString('en-US')
  return `${cents < 0n ? '-' : ''}${symbol}${whole}.${String(size % unit).padStart(digits, '0')}`
}
