import { addDays, type Day } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import type { FundingRound } from './records.ts'

/** The figures that a round still lacks, in words. Whether it is convertible stands in its notes. */
export function missingRoundFigures(round: FundingRound, convertible: boolean): string[] {
  if (round.status === 'draft') return []
  const needed = {
    raised: toNumber(round.raised_amount),
    ...(convertible
      ? { 'valuation cap': toNumber(round.valuation_cap) }
      : {
          valuation: toNumber(round.post_money_valuation) || toNumber(round.pre_money_valuation),
          'price/share': toNumber(round.price_per_share),
        }),
    date: round.round_date,
  }
  return Object.entries(needed).flatMap(([name, figure]) => (figure ? [] : [name]))
}

/** The part of the company that a priced round sold, in percent; nothing without a valuation. */
export function soldPercent(round: FundingRound, convertible: boolean): number | undefined {
  const postMoney = toNumber(round.post_money_valuation)
  if (convertible || postMoney <= 0) return undefined
  return (toNumber(round.raised_amount) / postMoney) * 100
}

/**
 * The day that a round closes on, if that is done now: its shares are there from then on, whatever day it was planned
 * for. Tomorrow may have begun already where the people are.
 */
export const closingDay = ({ status, round_date: day }: FundingRound, today: Day): Day =>
  !day || (status !== 'closed' && day > addDays(today, 1)) ? today : day
