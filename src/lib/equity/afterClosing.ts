import { buildCapTable, type FullyDilutedCapTable } from './fullyDiluted.ts'
import { planRoundClose, type RoundCloseRecords } from './planRoundClose.ts'
import type { ShareClass } from './records.ts'
import type { RoundCloseRequest } from './roundClose.ts'

/** Rows as they will stand once a plan's are written. */
export function withWrites<Row extends { id: string }>(
  rows: readonly Row[],
  writes: readonly { id: string }[],
): Row[] {
  const changed = new Map(writes.map((row) => [row.id, row]))
  const known = new Set(rows.map(({ id }) => id))
  const added = writes.filter(({ id }) => !known.has(id)) as Row[]
  return [...rows.map((row) => ({ ...row, ...changed.get(row.id) })), ...added]
}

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
