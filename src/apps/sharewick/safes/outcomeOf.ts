import type { Day } from '#lib/day.ts'
import { estimateSafeConversions } from '#lib/equity/conversion.ts'
import { noteConversionAmount } from '#lib/equity/noteInterest.ts'
import type { SafeInstrument as Terms } from '#lib/equity/records.ts'
import type { Capital } from '../parts/useCapTable.ts'

/**
 * What a SAFE would hold if all outstanding ones converted at their caps today: the figures of the
 * register, with the terms as they are being typed.
 */
export function outcomeOf(
  safe: Terms,
  { table, safes }: Pick<Capital, 'table' | 'safes'>,
  today: Day,
) {
  const open = { ...safe, status: 'outstanding' }
  const others: Terms[] = safes.filter(({ id }) => id !== safe.id)
  const sharesBefore = table.fullyDilutedShares
  const { allocations, totalShares } = estimateSafeConversions(
    [...others, open],
    sharesBefore,
    today,
  )
  const shares = allocations.find((allocation) => allocation.safe === open)?.shares
  if (!shares) return undefined
  const percentage = (shares / (sharesBefore + totalShares)) * 100
  return { shares, percentage, amount: noteConversionAmount(safe, today) }
}
