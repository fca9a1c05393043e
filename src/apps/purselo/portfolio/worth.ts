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
 * The yearly return of some holdings in percent, by the days on which money went and came, and what is held today. Nothing in
 * the first year, of which nobody can tell how the rest will be, nor while one of the days is missing.
 */
export function yearlyReturn(
  holdings: readonly PortfolioHolding[],
  today: Day,
): number | undefined {
  const flows = holdings
    .filter(({ investedAmount }) => investedAmount > 0)
    .map((holding) => ({
      from: holding.investedAt,
      to: holding.status === 'exited' ? holding.exitedOn : today,
      paid: holding.investedAmount,
      worth: worthOf(holding) ?? holding.investedAmount,
    }))
  const [first, last] = [
    flows.map(({ from }) => from).sort()[0],
    flows
      .map(({ to }) => to)
      .sort()
      .at(-1),
  ]
  if (!first || !last || flows.some(({ from, to }) => !from || !to)) return undefined
  if (daysBetween(first, last) < 365) return undefined
  if (flows.every(({ worth }) => worth === 0)) return -100
  const yearOf = (day: string | undefined) => daysBetween(first, day ?? first) / 365
  const rate = solveIrr(
    flows.flatMap(({ from, to, paid, worth }) => [
      { year: yearOf(from), amount: -paid },
      { year: yearOf(to), amount: worth },
    ]),
  )
  return rate === undefined ? undefined : roundTo(rate * 100, 1)
}

/** That of one: what somebody entered before it was lost, else worked out once it is valued. */
export function irrOf(holding: PortfolioHolding, today: Day): number | undefined {
  if (holding.irr !== undefined && holding.status !== 'written_off') return holding.irr
  return worthOf(holding) === undefined ? undefined : yearlyReturn([holding], today)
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
