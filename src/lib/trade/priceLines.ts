import { exact, minus, type Rounding, times, toDecimal } from '../fraction.ts'
import { roundTo } from '../number.ts'

export interface LineInput {
  quantity: number
  unit_price: number
  discount_percent?: number | null
  discount_amount?: number | null
  /** Typed where no tax rate is chosen. */
  tax_amount?: number | null
}

export interface LineAmounts {
  discount_amount: number
  /** Without tax. */
  amount: number
  tax_amount: number
}

const percent = exact(0.01)
const least = (value: number | null | undefined) => Math.max(value ?? 0, 0)

/**
 * What a line comes to, each step rounded to the currency's digits as the company rounds. The database works
 * it out again by the same rule (`app.price_lines`), so that the screen never promises another total.
 */
export function priceLine(
  line: LineInput,
  taxRate?: number | null,
  digits = 2,
  rounding?: Rounding,
): LineAmounts {
  const gross = toDecimal(
    times(exact(least(line.quantity)), exact(least(line.unit_price))),
    digits,
    rounding,
  )
  const share = times(exact(Math.min(least(line.discount_percent), 100)), percent)
  const discount_amount = line.discount_percent
    ? toDecimal(times(exact(gross), share), digits, rounding)
    : roundTo(Math.min(least(line.discount_amount), gross), digits)
  const amount = toDecimal(minus(exact(gross), exact(discount_amount)), digits)
  const tax_amount =
    taxRate == null
      ? roundTo(least(line.tax_amount), digits)
      : toDecimal(times(exact(amount), times(exact(taxRate), percent)), digits, rounding)
  return { discount_amount, amount, tax_amount }
}

/** The subtotal is what the lines' amounts add up to: discounts are already taken off. */
export function documentTotals(lines: readonly LineAmounts[]) {
  const total = (key: keyof LineAmounts) =>
    // The finest currency has a thousand parts.
    lines.reduce((sum, line) => roundTo(sum + line[key], 3), 0)
  const [subtotal, tax_total] = [total('amount'), total('tax_amount')]
  return {
    subtotal,
    discount_total: total('discount_amount'),
    tax_total,
    total: roundTo(subtotal + tax_total, 3),
  }
}
