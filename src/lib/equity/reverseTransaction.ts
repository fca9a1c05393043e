import { toNumber } from '#lib/number.ts'
import { CapTableDraft, isWholeShares, type NewId, type Planned } from './capTablePlan.ts'
import type { EquityTransaction } from './records.ts'
import { endsClosing, planReopening, type ReopeningRecords } from './reopenRound.ts'
import { isReversal, sharesTakenBack } from './reversals.ts'
import { takeBack } from './takeBack.ts'

/**
 * Takes back a transaction, or a part of its shares, and restores the SAFE, warrant or grant behind it.
 * What a round was closed for can't go alone: with it, the whole closing is taken back.
 */
export function planReversal(
  transaction: EquityTransaction,
  /** At least the transaction's own reversals and, where a round issued it, the whole ledger. */
  records: ReopeningRecords,
  { newId, shares }: { newId: NewId; shares?: number },
): Planned {
  const left =
    toNumber(transaction.shares) - (sharesTakenBack(records.transactions).get(transaction.id) ?? 0)
  const taken = shares ?? left
  if (isReversal(transaction)) {
    return { problem: 'This entry is a reversal. Record the transaction again instead.' }
  }
  if (left <= 0) return { problem: 'This transaction has been reversed.' }
  if (!isWholeShares(taken) || taken > left) {
    return { problem: `Choose from 1 to ${left.toLocaleString('en-US')} shares.` }
  }
  const round = records.rounds.find(({ id }) => id === transaction.round_id)
  if (round && taken === left && endsClosing(transaction, round, records.transactions)) {
    return planReopening(round, records, newId)
  }
  const draft = new CapTableDraft(records, newId)
  const { done, problem } = takeBack(draft, transaction, { taken, left }, records)
  return done ? { plan: draft.plan(done) } : { problem }
}
