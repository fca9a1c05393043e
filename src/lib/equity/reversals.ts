/*
 * Turns equity transactions into signed share movements and matches reversals with what they take
 * back. movementOf decides who gives and who takes, sumDeltas adds those movements up by
 * shareholder and for the class, and pairOf compares the sums of an original with those of its
 * reversals. classifyTransactionReversals builds the pairs from a whole list, which
 * summarizeReversals then counts. sharesTakenBack stands apart from that path: it adds up share
 * counts by the id that a reversal names, whichever way the shares moved.
 */
import { toNumber } from '#lib/number.ts'
import type { EquityTransaction } from './records.ts'

/** Types whose only holder gives shares back to the company. */
const returning = new Set(['repurchase', 'cancellation', 'reversal'])

/** Who gives the shares and who takes them; the company stands for an empty side. */
export function movementOf(transaction: EquityTransaction) {
  const { transaction_type: type, shareholder_id: holder = null } = transaction
  const from = transaction.from_shareholder_id ?? null
  const to = transaction.to_shareholder_id ?? null
  const shares = toNumber(transaction.shares)
  // A transfer, or any entry with both sides named, leaves the class total as it was, so its delta
  // is 0 whatever the share count.
  if (type === 'transfer' || (from && to)) return { from, to, classDelta: 0 }
  // A named giver decides before the type does. With neither side named, the type places the
  // holder: a repurchase of 100 gives from = holder and -100, an issuance of 100 gives to = holder
  // and +100.
  const returns = from !== null || (to === null && returning.has(type))
  return returns
    ? { from: from ?? holder, to: null, classDelta: -shares }
    : { from: null, to: to ?? holder, classDelta: shares }
}

export const isReversal = (transaction: EquityTransaction): boolean =>
  Boolean(transaction.reversed_transaction_id) || transaction.transaction_type === 'reversal'

/** How many shares of a transaction were taken back by now, by its id. */
export function sharesTakenBack(
  transactions: readonly Pick<EquityTransaction, 'shares' | 'reversed_transaction_id'>[],
): Map<string, number> {
  const taken = new Map<string, number>()
  for (const { reversed_transaction_id: id, shares } of transactions) {
    // Partial reversals of one transaction add up: 30 and then 20 leave 50 under its id. An entry
    // without a link is skipped, and an id that nothing reverses is absent, so callers fall back
    // to 0.
    if (id) taken.set(id, (taken.get(id) ?? 0) + toNumber(shares))
  }
  return taken
}

export type ReversalStatus = 'fully_reversed' | 'partial' | 'unreversed' | 'orphan_reversal'

const reasons: Record<ReversalStatus, string> = {
  fully_reversed: 'Reversal exactly cancels the original — net effect is zero.',
  partial: 'Reversal does not perfectly cancel the original — see net column.',
  unreversed: 'No reversal recorded — transaction stands as the live balance.',
  orphan_reversal: 'Reversal points at a transaction that no longer exists.',
}

/** Signed share counts by shareholder id. */
type Deltas = Map<string, number>

/**
 * For an orphan, the original is the reversal itself and the list of reversals is empty.
 */
export interface ReversalPair {
  id: string
  original: EquityTransaction
  /** All that reverse the original, each for a part of it. */
  reversals: EquityTransaction[]
  shareholderIds: string[]
  originalDeltaByShareholder: Deltas
  reversalDeltaByShareholder: Deltas
  netDeltaByShareholder: Deltas
  shareClassId: string | null
  originalShareClassDelta: number
  reversalShareClassDelta: number
  netShareClassDelta: number
  status: ReversalStatus
  reason: string
}

function sumDeltas(transactions: readonly EquityTransaction[]) {
  const byShareholder: Deltas = new Map()
  const add = (id: string, shares: number) =>
    byShareholder.set(id, (byShareholder.get(id) ?? 0) + shares)
  let byClass = 0
  for (const transaction of transactions) {
    const { from, to, classDelta } = movementOf(transaction)
    const shares = toNumber(transaction.shares)
    if (from) add(from, -shares)
    if (to) add(to, shares)
    byClass += classDelta
  }
  return { byShareholder, byClass }
}

/** Sets every transaction against all that reverse it. */
export function classifyTransactionReversals(
  transactions: readonly EquityTransaction[],
): ReversalPair[] {
  const byId = new Map(transactions.map((transaction) => [transaction.id, transaction]))
  /** A reversal that was itself reversed counts with the transaction that both lead back to. */
  function originalOf(reversal: EquityTransaction): EquityTransaction | undefined {
    let target: EquityTransaction | undefined = reversal
    // The step limit ends the walk when reversals point at one another in a circle. A chain of n
    // distinct transactions needs at most n - 1 steps, so no real chain is cut short.
    for (let steps = 0; target && isReversal(target) && steps < byId.size; steps += 1) {
      target = byId.get(target.reversed_transaction_id ?? '')
    }
    return target && !isReversal(target) ? target : undefined
  }

  // Groups are keyed by the transaction object, not its id, so the lookup below needs the same
  // objects that byId holds. Reversals that lead to no original gather under undefined.
  const reversals = Map.groupBy(transactions.filter(isReversal), originalOf)
  const pairs = transactions
    .filter((transaction) => !isReversal(transaction))
    .map((original) => pairOf(original, reversals.get(original) ?? []))
  // pairOf calls a pair without reversals unreversed, so the status and reason must come after the
  // spread to replace that.
  const orphans = (reversals.get(undefined) ?? []).map((orphan) => ({
    ...pairOf(orphan, []),
    status: 'orphan_reversal' as const,
    reason: reasons.orphan_reversal,
  }))
  // Newest first. The sort is stable, so entries with equal times keep their order, originals
  // ahead of orphans.
  return [...pairs, ...orphans].sort(({ original: a }, { original: b }) =>
    a.created_at === b.created_at ? 0 : a.created_at < b.created_at ? 1 : -1,
  )
}

function pairOf(original: EquityTransaction, reversals: EquityTransaction[]): ReversalPair {
  const before = sumDeltas([original])
  const reversed = sumDeltas(reversals)
  // Without reversals, net and before are one object, so the original and net maps of such a pair
  // are shared: a change to one shows in the other.
  const net = reversals.length === 0 ? before : sumDeltas([original, ...reversals])
  // Gives all three maps the same shareholders, with 0 where a side didn't touch one.
  for (const id of net.byShareholder.keys()) {
    if (!before.byShareholder.has(id)) before.byShareholder.set(id, 0)
    if (!reversed.byShareholder.has(id)) reversed.byShareholder.set(id, 0)
  }
  // The class total alone isn't enough: 100 issued to one holder and taken back from another nets
  // 0 for the class, but leaves +100 and -100 with the two, which is partial.
  const cancels =
    net.byClass === 0 && [...net.byShareholder.values()].every((shares) => shares === 0)
  const status = reversals.length === 0 ? 'unreversed' : cancels ? 'fully_reversed' : 'partial'
  return {
    id: original.id,
    original,
    reversals,
    shareholderIds: [...net.byShareholder.keys()],
    originalDeltaByShareholder: before.byShareholder,
    reversalDeltaByShareholder: reversed.byShareholder,
    netDeltaByShareholder: net.byShareholder,
    shareClassId: original.share_class_id ?? reversals[0]?.share_class_id ?? null,
    originalShareClassDelta: before.byClass,
    reversalShareClassDelta: reversed.byClass,
    netShareClassDelta: net.byClass,
    status,
    reason: reasons[status],
  }
}

export interface ReversalSummary {
  total: number
  fullyReversed: number
  partial: number
  unreversed: number
  orphans: number
  /** 0 to 1: the reversals that cancel their original exactly. */
  reversibilityRate: number
}

export function summarizeReversals(pairs: readonly ReversalPair[]): ReversalSummary {
  const count = (status: ReversalStatus) => pairs.filter((pair) => pair.status === status).length
  const fullyReversed = count('fully_reversed')
  const partial = count('partial')
  const orphans = count('orphan_reversal')
  // Unreversed transactions stay out of the rate: 3 full, 1 partial and 1 orphan give 3 / 5 = 0.6.
  // With no reversals at all the rate is 1, which avoids dividing 0 by 0.
  const reversals = fullyReversed + partial + orphans
  return {
    total: pairs.length,
    fullyReversed,
    partial,
    unreversed: count('unreversed'),
    orphans,
    reversibilityRate: reversals === 0 ? 1 : fullyReversed / reversals,
  }
}
