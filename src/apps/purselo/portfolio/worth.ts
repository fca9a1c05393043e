import { type Day, daysBetween } from '#lib/day.ts'
import { solveIrr } from '#lib/equity/fund.ts'
import { exactSum, roundTo, tidy } from '#lib/number.ts'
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

/** What a holding is worth in times of what was paid. */
export function multipleOf(holding: PortfolioHolding): number | undefined {
  const worth = worthOf(holding)
  return worth === undefined || !holding.investedAmount ? undefined : worth / holding.investedAmount
}

/**
 * The yearly return in percent: what somebody entered, else worked out from what the holding is worth today. Nothing in its
 * first year, of which nobody can tell how the rest will be, nor after an exit, whose day isn't known.
 */
export function irrOf(holding: PortfolioHolding, today: Day): number | undefined {
  const { irr, status, investedAmount, investedAt } = holding
  if (irr !== undefined) return irr
  const worth = worthOf(holding)
  const days = investedAt ? daysBetween(investedAt, today) : 0
  if (worth === undefined || days < 365 || status === 'exited') return undefined
  if (worth === 0) return investedAmount > 0 ? -100 : undefined
  const rate = solveIrr([
    { year: 0, amount: -investedAmount },
    { year: days / 365, amount: worth },
  ])
  return rate === undefined ? undefined : roundTo(rate * 100, 1)
}

/** The whole portfolio. A holding that nobody has valued counts with what was paid. */
export function portfolioSums(holdings: readonly PortfolioHolding[]) {
  const sumOf = (some: readonly PortfolioHolding[]) =>
    exactSum(some.map((one) => worthOf(one) ?? one.investedAmount))
  const held = holdings.filter(({ status }) => status !== 'exited')
  const invested = exactSum(holdings.map(({ investedAmount }) => investedAmount))
  const worth = sumOf(held)
  // What was sold is no longer there, and has earned what it earned.
  const returned = sumOf(holdings.filter(({ status }) => status === 'exited'))
  return {
    invested,
    worth,
    returned,
    multiple: invested > 0 ? exactSum([worth, returned]) / invested : undefined,
    atCost: held.filter((one) => worthOf(one) === undefined).length,
  }
}
