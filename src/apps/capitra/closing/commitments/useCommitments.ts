/*
 * Feeds the fundraise state into `commitmentsOf` and keeps the result until one of its inputs
 * changes.
 */
import { useMemo } from 'react'
import { useFundraiseState } from '../../records/fundraise.ts'
import { commitmentsOf } from './commitments.ts'

/** What each investor of the round has promised and sent. */
export function useCommitments() {
  const { investors, activities, activeRound } = useFundraiseState()
  const { preMoneyValuation, postMoneyValuation, targetAmount } = activeRound
  // A stated post-money value wins; otherwise 8M before plus a target of 2M gives 10M.
  const postMoney =
    postMoneyValuation ?? (preMoneyValuation ? preMoneyValuation + targetAmount : undefined)
  return useMemo(
    () => commitmentsOf(investors, postMoney, activities),
    [investors, postMoney, activities],
  )
}
