import type { Capital } from '#lib/equity/capital.ts'
import { sharesTakenBack } from '#lib/equity/reversals.ts'
import type { FundraiseRound } from '#lib/fundraising/records.ts'

type Closed = Pick<FundraiseRound, 'closedDate' | 'startDate' | 'createdAt'>

/** Whether a closed round's shares stand in the cap table by now: added once more, they would count twice. */
export function isIssued(round: Closed, { roundEntries = [] }: Pick<Capital, 'roundEntries'>) {
  const { closedDate, startDate, createdAt } = round
  if (!closedDate) return false
  const takenBack = sharesTakenBack(roundEntries)
  return roundEntries.some(
    ({ id, transaction_type: type, created_at: at }) =>
      type !== 'reversal' && !takenBack.has(id) && at.slice(0, 10) >= (startDate ?? createdAt),
  )
}
