import { roundTo, toNumber } from '#lib/number.ts'
import { approvedRequest } from './approvedRequest.ts'
import {
  CapTableDraft,
  isWholeShares,
  type NewId,
  type Planned,
  type RoundJoined,
} from './capTablePlan.ts'
import type { ExerciseRequest } from './exerciseGrant.ts'
import type { EquityTransaction, Numeric, Stored } from './records.ts'
import {
  type ClosedRound,
  endsClosing,
  planReopening,
  type ReopeningRecords,
} from './reopenRound.ts'
import { isReversal, sharesTakenBack } from './reversals.ts'
import { type TakenBack, takeBack } from './takeBack.ts'

/**
 * Takes back a transaction, or a part of its shares, and restores the SAFE, warrant or grant behind it.
 * What a round was closed for can't go alone: with it, the whole closing is taken back.
 */
export function planReversal(
  transaction: EquityTransaction,
  /** At least the transaction's own reversals and, where a round issued it, the whole ledger. */
  records: ReopeningRecords & {
    /** Of an exercise, what was asked for of its grant. */
    exerciseRequests?: readonly Stored<ExerciseRequest>[]
  },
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
  if (!done) return { problem }
  const rounds =
    round?.status === 'closed' ? withoutMoney(round, transaction, done, draft.digits) : []
  // Nobody is taxed on an exercise that is no more.
  const asked =
    taken === left ? approvedRequest(transaction, records.exerciseRequests ?? []) : undefined
  const exerciseRequests = asked && [
    {
      id: asked.id,
      seen: asked.updated_at,
      status: 'cancelled',
      decision_reason: 'The exercise was taken back.',
    },
  ]
  return { plan: draft.plan({ ...done, rounds, ...(exerciseRequests && { exerciseRequests }) }) }
}

/** A round raised what its investors paid, without those whose shares went back alone. */
function withoutMoney(
  round: ClosedRound,
  { transaction_type: type }: EquityTransaction,
  { transactions: [{ shares, total_amount: amount }] }: TakenBack,
  digits: number,
): RoundJoined[] {
  if (type !== 'issuance') return []
  const less = (stored: Numeric, by: Numeric) =>
    roundTo(Math.max(0, toNumber(stored) - toNumber(by)), digits)
  return [
    {
      id: round.id,
      seen: round.updated_at,
      status: 'closed',
      raised_amount: less(round.raised_amount, amount),
      shares_issued: less(round.shares_issued, shares),
      post_money_valuation: less(round.post_money_valuation, amount),
    },
  ]
}
