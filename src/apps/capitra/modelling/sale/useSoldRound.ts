import { useMemo } from 'react'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import { isIssued } from './isIssued.ts'

/**
 * The company as it stands once the round in front has closed on its own terms. Nothing while these aren't known, where
 * they are in another currency than the cap table, or once its shares stand there.
 */
export function useSoldRound(equity: RoundEquity) {
  const { activeRound } = useFundraiseState()
  const { name, currency, targetAmount, preMoneyValuation = 0 } = activeRound
  const isThere = isIssued(activeRound, equity.capital)
  return useMemo(() => {
    const hasTerms = targetAmount > 0 && preMoneyValuation > 0
    if (isThere || currency !== equity.currency || !hasTerms) return undefined
    const scenario = equity.roundsOf([
      {
        id: 'round',
        name,
        raiseAmount: targetAmount,
        preMoneyValuation,
        optionPoolExpansion: 0,
      },
    ])
    const sold = equity.afterRound(scenario)
    // The round's own investors, as the closing names them.
    return sold && { ...sold, investors: `${name} Investors`, invested: targetAmount }
  }, [equity, isThere, name, currency, targetAmount, preMoneyValuation])
}
