import { useMemo } from 'react'
import { useFundraiseState } from '../../records/fundraise.ts'
import { commitmentsOf } from './commitments.ts'

/** What each investor of the round has promised and sent. */
export function useCommitments() {
  const { openInvestors, activeRound } = useFundraiseState()
  const { preMoneyValuation, postMoneyValuation, targetAmount } = activeRound
  const postMoney =
    postMoneyValuation ?? (preMoneyValuation ? preMoneyValuation + targetAmount : undefined)
  return useMemo(() => commitmentsOf(openInvestors, postMoney), [openInvestors, postMoney])
}
