import { exactSum, tidy } from '#lib/number.ts'
import type { PortfolioHolding } from '../records/records.ts'

/**
 * What a holding is worth: by its multiple where somebody entered one, else by the fund's part of the company. Nothing
 * while neither is known.
 */
export function worthOf(holding: PortfolioHolding): number | undefined {
  const { status, moic, investedAmount, currentValuation, ownershipPct } = holding
  if (status === 'written_off') return 0
  if (moic !== undefined) return tidy(investedAmount * moic)
  return currentValuation !== undefined && ownershipPct > 0
    ? tidy((currentValuation * ownershipPct) / 100)
    : undefined
}

/** The whole portfolio. A holding that nobody has valued counts with what was paid. */
export function portfolioSums(holdings: readonly PortfolioHolding[]) {
  const invested = exactSum(holdings.map(({ investedAmount }) => investedAmount))
  const worth = exactSum(holdings.map((one) => worthOf(one) ?? one.investedAmount))
  return {
    invested,
    worth,
    multiple: invested > 0 ? worth / invested : undefined,
    atCost: holdings.filter((one) => worthOf(one) === undefined).length,
  }
}
