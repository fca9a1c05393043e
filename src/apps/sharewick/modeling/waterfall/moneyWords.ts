import { isOutstanding } from '#lib/equity/conversion.ts'
import { toNumber } from '#lib/number.ts'
import type { regionFormatters } from '../../frame/format/useRegionFormatters.ts'
import type { SafeInstrument } from '../../records/safes.ts'

/** How outstanding SAFEs and notes take part in a sale, and whose money is left out. */
export function moneyWords(
  safes: readonly SafeInstrument[],
  { terms }: Pick<ReturnType<typeof regionFormatters>, 'terms'>,
): string {
  const open = safes.filter(isOutstanding)
  if (open.length === 0) return ''
  const uncounted = open.filter(({ currency, valuation_cap: cap }) => currency && !toNumber(cap))
  const left = uncounted.map(({ investor_name: name, currency }) => `${name} (${currency})`)
  return [
    `${terms('safe')} and notes get their money back, or what the shares of their cap are worth if that is more.`,
    ...(left.length > 0 ? [`Without an exchange rate, this leaves out ${left.join(', ')}.`] : []),
  ].join(' ')
}
