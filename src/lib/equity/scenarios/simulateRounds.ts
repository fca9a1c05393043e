import type { ScenarioRound } from './scenarioRound.ts'

export interface RoundResult {
  round: ScenarioRound
  /** Issued to the round's investors. */
  newShares: number
  /** Added to the new option pool. */
  poolShares: number
  postMoneyShares: number
  pricePerShare: number
  postMoneyValuation: number
  /** Bought from a holder. They existed before. */
  secondaryShares?: number
}

/** The new pool that is this part of all shares once it stands beside the others. */
export function poolSharesForExpansion(others: number, expansionPercent: number): number {
  const part = expansionPercent / 100
  return part > 0 && part < 1 ? Math.round((others * part) / (1 - part)) : 0
}

/**
 * The same for a pool that is made before the money comes in: the new investors' part is fixed by
 * the valuation, so the pool and they both come out of the shares that exist. Nothing where that
 * leaves none of them.
 */
export function poolSharesBeforeMoney(
  existing: number,
  { raiseAmount, preMoneyValuation, optionPoolExpansion }: ScenarioRound,
): number | undefined {
  if (optionPoolExpansion <= 0) return 0
  const postMoney = preMoneyValuation + raiseAmount
  const existingPart = preMoneyValuation / postMoney - optionPoolExpansion / 100
  if (!(existingPart > 0)) return undefined
  return Math.round((existing * optionPoolExpansion) / 100 / existingPart)
}

/** What each round issues, one upon the other. */
export function simulateRounds(
  startShares: number,
  rounds: readonly ScenarioRound[],
): { roundResults: RoundResult[]; finalShares: number } {
  let shares = startShares
  const roundResults = rounds.map((round): RoundResult => {
    const { raiseAmount, preMoneyValuation, optionPoolExpansion } = round
    const isBefore = round.poolTiming === 'pre_money'
    const poolBefore = isBefore ? poolSharesBeforeMoney(shares, round) : 0
    const priced = poolBefore === undefined ? 0 : shares + poolBefore
    const pricePerShare = priced > 0 ? preMoneyValuation / priced : 0
    const newShares = pricePerShare > 0 ? Math.round(raiseAmount / pricePerShare) : 0
    const poolShares = isBefore
      ? (poolBefore ?? 0)
      : poolSharesForExpansion(shares + newShares, optionPoolExpansion)
    shares += newShares + poolShares
    return {
      round,
      newShares,
      poolShares,
      postMoneyShares: shares,
      pricePerShare,
      postMoneyValuation: preMoneyValuation + raiseAmount,
    }
  })
  return { roundResults, finalShares: shares }
}

export type RoundField = 'raiseAmount' | 'preMoneyValuation' | 'optionPoolExpansion'

/** The figure that a round keeps of what was typed, and what to say about it. */
export function validateRoundField(
  field: RoundField,
  typed: string | number | null | undefined,
): { value: number; error?: string } {
  if (typed == null || typed === '') return { value: 0, error: 'Required' }
  const value = Number(typed)
  if (!Number.isFinite(value)) return { value: 0, error: 'Must be a number' }
  if (value < 0) return { value: 0, error: 'Cannot be negative' }
  if (field === 'optionPoolExpansion') {
    if (value >= 100) return { value: 99, error: 'Pool expansion must be < 100%' }
    if (value > 50) return { value, error: 'Unusually large pool — double-check' }
  }
  return { value }
}
