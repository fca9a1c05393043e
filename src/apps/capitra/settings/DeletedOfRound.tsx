/*
 * Joins the deleted rounds and deleted investors into one list, rounds first, and gives it to the
 * shared core component; whoever may not edit sees nothing.
 */
import { DeletedRecords } from '#core/live/DeletedRecords.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/** Rounds, and investors of this one, that can still come back. */
export function DeletedOfRound() {
  const { deleted, canEdit, restoreInvestor, restoreRound } = useFundraiseState()
  if (!canEdit) return null
  return (
    <DeletedRecords
      records={[
        ...deleted.rounds.map((round) => ({
          ...round,
          kind: 'Round',
          // Binds this round's id; the result of the restore is not handed on to the list.
          restore: () => void restoreRound(round.id),
        })),
        ...deleted.investors.map((investor) => ({
          ...investor,
          kind: 'Investor',
          restore: () => void restoreInvestor(investor.id),
        })),
      ]}
    />
  )
}
