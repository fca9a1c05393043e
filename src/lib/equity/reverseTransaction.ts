import { dividedBy, exact, times, toDecimal } from '#lib/fraction.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import {
  CapTableDraft,
  type ClosingEffects,
  type Holdings,
  isWholeShares,
  type NewId,
  type NewTransaction,
  type Planned,
  type RoundReopening,
  type SafeWrite,
  type WarrantWrite,
} from './capTablePlan.ts'
import { unexercisedGrant } from './exerciseGrant.ts'
import type { EquityTransaction, FundingRound, OptionGrant, Stored, Warrant } from './records.ts'
import { isReversal, movementOf, sharesTakenBack } from './reversals.ts'
import { warrantStatus } from './warrants.ts'

/** These came from an instrument that must get back what it gave. */
const fromInstrument = new Set(['conversion', 'exercise', 'warrant_exercise'])

type ClosedRound = Stored<FundingRound> & { closing_effects?: ClosingEffects | null }

interface ReversalRecords extends Holdings {
  /** At least the transaction's own reversals and, of a round, all that belongs to it. */
  transactions: readonly EquityTransaction[]
  rounds: readonly ClosedRound[]
  safes: readonly Stored<{ id: string }>[]
  warrants: readonly Stored<Warrant>[]
  grants: readonly Stored<OptionGrant>[]
}

/** Takes back a transaction, or a part of its shares, and restores the SAFE, warrant or grant behind it. */
export function planReversal(
  transaction: EquityTransaction,
  records: ReversalRecords,
  { newId, shares }: { newId: NewId; shares?: number },
): Planned {
  const all = toNumber(transaction.shares)
  const left = all - (sharesTakenBack(records.transactions).get(transaction.id) ?? 0)
  const taken = shares ?? left
  if (isReversal(transaction)) {
    return { problem: 'This entry is a reversal. Record the transaction again instead.' }
  }
  if (left <= 0) return { problem: 'This transaction has been reversed.' }
  if (!isWholeShares(taken) || taken > left) {
    return { problem: `Choose from 1 to ${left.toLocaleString('en-US')} shares.` }
  }

  const safe = records.safes.find(({ id }) => id === transaction.instrument_id)
  const warrant = records.warrants.find(({ id }) => id === transaction.instrument_id)
  const grant = records.grants.find(({ id }) => id === transaction.instrument_id)
  if (fromInstrument.has(transaction.transaction_type) && !safe && !warrant && !grant) {
    return { problem: 'What these shares came from can’t be restored, so the entry stays.' }
  }
  if (safe && taken < all) return { problem: 'A conversion can only be reversed as a whole.' }

  const draft = new CapTableDraft(records, newId)
  const { from, to } = movementOf(transaction)
  const giver = draft.holder(to)
  const seller = draft.holder(from)
  const isSale = transaction.transaction_type === 'transfer'
  const giverGone = !giver && (isSale || to !== null)
  const sellerGone = !seller && (isSale || from !== null)
  if (giverGone || sellerGone || (!giver && !seller)) {
    return { problem: 'A holder of this transaction is no longer on the list.' }
  }
  if (giver && giver.shares < taken) {
    return { problem: `${giver.name} holds only ${giver.shares.toLocaleString('en-US')} shares.` }
  }

  // Each part is the difference of two running sums, so that all parts add up to the cent.
  const worth = (count: number) =>
    toDecimal(
      dividedBy(times(exact(toNumber(transaction.total_amount)), exact(count)), exact(all)),
      2,
    )
  const amount = roundTo(worth(all - left + taken) - worth(all - left), 2)

  /** Of the warrant, by that many of the entry's shares. */
  const usedUp = (count: number) =>
    Math.round((toNumber(transaction.instrument_shares ?? all) * count) / all)

  const shareClassId = giver ? giver.share_class_id : (transaction.share_class_id ?? null)
  const taker = seller && draft.holderFor(seller, shareClassId)
  if (giver) draft.move(giver, -taken, taker ? 0 : -amount)
  if (taker) draft.move(taker, taken)

  const reversal: NewTransaction = {
    transaction_type: 'reversal',
    shareholder_id: giver && taker ? null : (giver ?? taker)?.id,
    from_shareholder_id: giver?.id ?? null,
    to_shareholder_id: taker?.id ?? null,
    share_class_id: shareClassId,
    round_id: transaction.round_id ?? null,
    shares: taken,
    price_per_share: toNumber(transaction.price_per_share),
    total_amount: amount,
    description: `Reversal: ${transaction.description || transaction.transaction_type}`,
    reversed_transaction_id: transaction.id,
  }
  return {
    plan: draft.plan({
      transactions: [reversal],
      rounds: reopenedRounds(draft, records, reversal),
      safes: safe ? [outstandingAgain(safe)] : [],
      warrants: warrant
        ? [unexercised(warrant, usedUp(all - left + taken) - usedUp(all - left))]
        : [],
      grants: grant ? [unexercisedGrant(grant, taken)] : [],
    }),
  }
}

/**
 * A closed round is open again once its new money was given back; one that only converted SAFEs, once
 * all of these are outstanding. What the close did to conversion prices and the pool is undone too.
 */
function reopenedRounds(
  draft: CapTableDraft,
  { rounds, transactions }: ReversalRecords,
  reversal: NewTransaction,
): RoundReopening[] {
  const round = rounds.find(({ id }) => id === reversal.round_id)
  if (round?.status !== 'closed') return []
  const entries = transactions.filter((entry) => entry.round_id === round.id && !isReversal(entry))
  const issued = entries.filter((entry) => entry.transaction_type === 'issuance')
  const back = sharesTakenBack([...transactions, { ...reversal, id: '', created_at: '' }])
  const stands = ({ id, shares }: EquityTransaction) => (back.get(id) ?? 0) < toNumber(shares)
  if ((issued.length > 0 ? issued : entries).some(stands)) return []

  const { conversion_prices: prices = [], pool, is_price_derived } = round.closing_effects ?? {}
  for (const { share_class_id: id, before, after } of prices) {
    const row = draft.shareClass(id)
    // A later round may have lowered it further, and that one stands.
    if (row?.conversion_price === after) draft.change(row, { conversion_price: before })
  }
  const grown = draft.shareClass(pool?.share_class_id)
  if (pool && grown) {
    draft.change(grown, { authorized_shares: Math.max(0, grown.authorized_shares - pool.added) })
  }
  const derived = is_price_derived ? ({ price_per_share: 0, shares_issued: 0 } as const) : {}
  return [
    { id: round.id, seen: round.updated_at, status: 'open', closing_effects: null, ...derived },
  ]
}

const outstandingAgain = (safe: Stored<{ id: string }>): SafeWrite => ({
  id: safe.id,
  seen: safe.updated_at,
  status: 'outstanding',
  converted_round_id: null,
  converted_shares: null,
  converted_price_per_share: null,
})

function unexercised(warrant: Stored<Warrant>, shares: number): WarrantWrite {
  const exercised = Math.max(0, toNumber(warrant.shares_exercised) - shares)
  return {
    id: warrant.id,
    seen: warrant.updated_at,
    shares_exercised: exercised,
    status: warrantStatus(warrant.status, toNumber(warrant.shares), exercised),
    exercised_at: exercised > 0 ? (warrant.exercised_at ?? null) : null,
  }
}
