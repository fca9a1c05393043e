import { useMemo } from 'react'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'

/**
 * The company as it stands once the round in front has closed on its own terms. Nothing while these aren't known, or
 * where they are in another currency than the cap table.
 */
export function useSoldRound(equity: RoundEquity) {
  const { name, currency, targetAmount, preMoneyValuation = 0 } = useFundraiseState().activeRound
  return useMemo(() => {
    if (currency !== equity.currency || !(targetAmount > 0) || !(preMoneyValuation > 0))
      return undefined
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
  }, [equity, name, currency, targetAmount, preMoneyValuation])
}
