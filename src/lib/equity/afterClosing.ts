import { withWrites } from './capTablePlan.ts'
import { buildCapTable, type FullyDilutedCapTable } from './fullyDiluted.ts'
import { planRoundClose, type RoundCloseRecords } from './planRoundClose.ts'
import type { ShareClass } from './records.ts'
import type { RoundCloseRequest } from './roundClose.ts'

export interface CapTableAfter {
  table: FullyDilutedCapTable
  shareClasses: ShareClass[]
}

/**
 * The cap table as closing a round leaves it: worked out from what the closing would write, so that a
 * plan promises nobody what the closing doesn't give. Nothing while the request can't be carried out.
 */
export function capTableAfterClosing(
  request: RoundCloseRequest,
  records: RoundCloseRecords,
): CapTableAfter | undefined {
  let added = 0
  const { plan } = planRoundClose(request, records, () => `new-${added++}`)
  if (!plan) return undefined
  const shareClasses = withWrites(records.shareClasses, plan.shareClasses)
  const shareholders = withWrites(records.shareholders, plan.shareholders)
  return { table: buildCapTable({ ...records, shareClasses, shareholders }), shareClasses }
}
