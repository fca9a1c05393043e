/** One entry of the ledger given back: the shares, the money, and what a SAFE, warrant or grant gave for them. */
import { dividedBy, exact, times, toDecimal } from '#lib/fraction.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import type {
  CapTableDraft,
  GrantWrite,
  Holdings,
  NewTransaction,
  SafeWrite,
  WarrantWrite,
} from './capTablePlan.ts'
import { unexercisedGrant } from './exerciseGrant.ts'
import type { EquityTransaction, OptionGrant, Stored, Warrant } from './records.ts'
import { movementOf } from './reversals.ts'
import { warrantStatus } from './warrants.ts'

/** These came from an instrument that must get back what it gave. */
const fromInstrument = new Set(['conversion', 'exercise', 'warrant_exercise'])

export interface TakenFrom extends Holdings {
  safes: readonly Stored<{ id: string }>[]
  warrants: readonly Stored<Warrant>[]
  grants: readonly Stored<OptionGrant>[]
}

export interface TakenBack {
  transactions: [NewTransaction]
  safes: SafeWrite[]
  warrants: WarrantWrite[]
  grants: GrantWrite[]
}

/** Takes back some of the shares that are left of an entry; the draft has moved them afterwards. */
export function takeBack(
  draft: CapTableDraft,
  transaction: EquityTransaction,
  { taken, left }: { taken: number; left: number },
  records: TakenFrom,
): { done: TakenBack; problem?: undefined } | { done?: undefined; problem: string } {
  const all = toNumber(transaction.shares)
  const safe = records.safes.find(({ id }) => id === transaction.instrument_id)
  const warrant = records.warrants.find(({ id }) => id === transaction.instrument_id)
  const grant = records.grants.find(({ id }) => id === transaction.instrument_id)
  if (fromInstrument.has(transaction.transaction_type) && !safe && !warrant && !grant) {
    return { problem: 'What these shares came from can’t be restored, so the entry stays.' }
  }
  if (safe && taken < all) return { problem: 'A conversion can only be reversed as a whole.' }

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
      draft.digits,
    )
  const amount = roundTo(worth(all - left + taken) - worth(all - left), draft.digits)

  /** Of the warrant, by that many of the entry's shares. */
  const usedUp = (count: number) =>
    Math.round((toNumber(transaction.instrument_shares ?? all) * count) / all)

  const shareClassId = giver ? giver.share_class_id : (transaction.share_class_id ?? null)
  const shareClass = draft.shareClass(shareClassId)
  // A class that a round authorized for just the shares it sold.
  const isFull =
    Boolean(transaction.round_id) && shareClass?.authorized_shares === shareClass?.issued_shares
  const taker = seller && draft.holderFor(seller, shareClassId)
  if (giver) draft.move(giver, -taken, taker ? 0 : -amount)
  if (taker) draft.move(taker, taken)
  if (shareClass && isFull) {
    draft.change(shareClass, { authorized_shares: shareClass.issued_shares })
  }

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
    // On no day has it been there.
    created_at: transaction.created_at,
  }
  return {
    done: {
      transactions: [reversal],
      safes: safe ? [outstandingAgain(safe)] : [],
      warrants: warrant
        ? [unexercised(warrant, usedUp(all - left + taken) - usedUp(all - left))]
        : [],
      grants: grant ? [unexercisedGrant(grant, taken)] : [],
    },
  }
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
