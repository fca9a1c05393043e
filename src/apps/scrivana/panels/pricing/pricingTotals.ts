import { dividedBy, exact, type Fraction, minus, times } from '#lib/fraction.ts'
import type { PricingItem } from '../../frame/pricingItem.ts'

/** Halves of a cent go up, away from zero: a credit is as large as the charge that it takes back. */
export function toCents({ over, under }: Fraction): bigint {
  const size = over < 0n ? -over : over
  const cents = (200n * size + under) / (2n * under)
  return over < 0n ? -cents : cents
}

const ofPercent = (percent: number) => dividedBy(exact(percent), exact(100))

/** What a line comes to, in cents. */
export const lineCents = ({ quantity, unitPrice, discount }: PricingItem): bigint =>
  toCents(times(times(exact(quantity), exact(unitPrice)), minus(exact(1), ofPercent(discount))))

export const counts = ({ isOptional, selected }: PricingItem) => !isOptional || selected

/**
 * The sums below a price table, in cents. They are made of the amounts that stand in the table, so that
 * whoever adds those up gets the same.
 */
export function pricingTotals(items: readonly PricingItem[], taxRate: number) {
  const subtotal = items.filter(counts).reduce((sum, item) => sum + lineCents(item), 0n)
  const tax = toCents(times({ over: subtotal, under: 100n }, ofPercent(taxRate)))
  return { subtotal, tax, total: subtotal + tax }
}

/** As "$1,234.50". */
export function writeCents(cents: bigint, symbol: string): string {
  const size = cents < 0n ? -cents : cents
  const whole = (size / 100n).toLocaleString('en-US')
  return `${cents < 0n ? '-' : ''}${symbol}${whole}.${String(size % 100n).padStart(2, '0')}`
}
