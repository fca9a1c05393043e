/*
 * Shortens an amount of money for running text: anything under 1000 is written out by an `Intl`
 * formatter, anything above becomes the currency's sign with a figure in K, M or B. Formatters are
 * kept per currency code for as long as the module lives.
 */
import { roundTo } from '#lib/number.ts'

const whole = new Map<string, Intl.NumberFormat>()

function formatFor(currency: string): Intl.NumberFormat {
  let format = whole.get(currency)
  if (!format) {
    const options = { style: 'currency', maximumFractionDigits: 0 } as const
    try {
      // Throws on a code that isn't three letters, such as "no code"; dollars then stand in.
      format = new Intl.NumberFormat('en-US', { ...options, currency })
    } catch {
      format = new Intl.NumberFormat('en-US', { ...options, currency: 'USD' })
    }
    // Stored under the code as it was given, so a malformed one fails once and then finds the
    // dollar formatter here.
    whole.set(currency, format)
  }
  return format
}

/** "$1.2M", "€500K": for letters, files and guidance. Screens write amounts as the workspace does (`useMoney`). */
export function formatCompactCurrency(amount: number, currency = 'USD'): string {
  const format = formatFor(currency)
  // Negative amounts end here too and are written in full: -2,500,000 gives "-$2,500,000".
  if (amount < 1000) return format.format(amount)
  const sign = format.formatToParts(0).find(({ type }) => type === 'currency')?.value ?? '$'
  // The unit is chosen before rounding, so 999,999 is still counted in thousands and reads
  // "$1000K".
  if (amount >= 1e9) return `${sign}${roundTo(amount / 1e9, 1).toFixed(1)}B`
  if (amount >= 1e6) return `${sign}${roundTo(amount / 1e6, 1).toFixed(1)}M`
  return `${sign}${roundTo(amount / 1000)}K`
}
