import type { Day } from '#lib/day.ts'
import { costOf } from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import {
  CapTableDraft,
  type Holdings,
  isWholeShares,
  type NewId,
  type NewTransaction,
  noonOf,
  type Planned,
} from './capTablePlan.ts'
import type { EquityTransaction } from './records.ts'
import { movementOf } from './reversals.ts'

export interface ShareTransfer {
  /** A sale to another holder, or the company buying shares back. */
  mode: 'transfer' | 'repurchase'
  sellerId: string
  buyerId?: string | null
  shares: number
  pricePerShare: number
  description?: string
  /** The day of an entry that is made later; today's needs none. */
  date?: Day | null
}

/** The fewest shares that somebody has had since a day, by all of their entries after it. */
function leastHeld(holder: { id: string; shares: number }, since: readonly EquityTransaction[]) {
  let held = holder.shares
  let least = held
  // What was taken back stands at the same moment as the entry itself, and neither was ever there.
  const moments = Map.groupBy(since, (entry) => Date.parse(entry.created_at))
  for (const [, entries] of [...moments].sort(([a], [b]) => b - a)) {
    for (const entry of entries) {
      const { from, to } = movementOf(entry)
      if (to === holder.id) held -= toNumber(entry.shares)
      if (from === holder.id) held += toNumber(entry.shares)
    }
    least = Math.min(least, held)
  }
  return Math.max(0, least)
}

/** Moves a holder's shares to another holder or back to the company. */
export function planTransfer(
  transfer: ShareTransfer,
  holdings: Holdings,
  {
    today,
    newId,
    since = [],
  }: {
    today: Day
    newId: NewId
    /** The seller's entries after the day of the transfer, where that is an earlier one. */
    since?: readonly EquityTransaction[]
  },
): Planned {
  const draft = new CapTableDraft(holdings, newId)
  const { mode, shares, pricePerShare } = transfer
  const seller = draft.holder(transfer.sellerId)
  const buyer = mode === 'transfer' ? draft.holder(transfer.buyerId) : undefined
  if (!seller) return { problem: 'Choose who sells.' }
  if (mode === 'transfer' && !buyer) return { problem: 'Choose who buys.' }
  if (buyer === seller) return { problem: 'Choose a buyer other than the seller.' }
  if (!isWholeShares(shares)) return { problem: 'Enter a whole number of shares.' }
  if (shares > seller.shares) {
    return { problem: `${seller.name} holds ${seller.shares.toLocaleString('en-US')} shares.` }
  }
  const least = leastHeld(seller, since)
  if (shares > least) {
    const count = least.toLocaleString('en-US')
    return {
      problem: `Since that day, ${seller.name} has had as few as ${count} shares. Choose the day of the sale, or enter first how they got the others.`,
    }
  }
  if (!(Number.isFinite(pricePerShare) && pricePerShare >= 0))
    return { problem: 'Enter a price of 0 or more.' }

  const taker = buyer && draft.holderFor(buyer, seller.share_class_id)
  draft.move(seller, -shares)
  if (taker) draft.move(taker, shares)
  const standard =
    mode === 'transfer'
      ? `Secondary transfer: ${seller.name} → ${taker?.name ?? '—'}`
      : `Company repurchase from ${seller.name}`
  const transaction: NewTransaction = {
    transaction_type: mode,
    from_shareholder_id: seller.id,
    to_shareholder_id: taker?.id ?? null,
    share_class_id: seller.share_class_id,
    shares,
    price_per_share: pricePerShare,
    total_amount: costOf(shares, pricePerShare, draft.digits),
    description: transfer.description?.trim() || standard,
    ...(transfer.date && transfer.date !== today && { created_at: noonOf(transfer.date) }),
  }
  return { plan: draft.plan({ transactions: [transaction] }) }
}
