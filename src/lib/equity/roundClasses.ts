/** Which class takes what a round sells: a preferred class pays back one price for all its shares. */
import { sum, toNumber } from '#lib/number.ts'
import type { CapTableDraft } from './capTablePlan.ts'
import type { EquityTransaction, FundingRound, ShareClass } from './records.ts'
import { standingEntries } from './reopenRound.ts'
import type { RoundCloseRequest } from './roundClose.ts'
import { addSeries, type PricedShares, pricesOf } from './series.ts'
import type { WaterfallClassRow } from './waterfall/waterfall.ts'

/** A price that was worked out from the money of a list has digits of its own. */
const isSamePrice = (a: number, b: number) => a === b || Math.abs(a / b - 1) < 0.000_001

const totalOf = (price: number, sold: readonly PricedShares[]): PricedShares => ({
  price,
  shares: sum(sold.map(({ shares }) => shares)),
  paid: sum(sold.map(({ paid }) => paid)),
})

/**
 * The class that was chosen for the round, and a series for each other price. An empty class takes the
 * round's own price. Common shares have no preference, so one class holds them all.
 */
export function roundClasses(
  draft: CapTableDraft,
  { new_class_name: newName, round_terms: terms, share_class_id: chosenId }: RoundCloseRequest,
  round: FundingRound,
  {
    shareClasses,
    ledger = [],
  }: { shareClasses: readonly ShareClass[]; ledger?: readonly EquityTransaction[] },
  sold: readonly PricedShares[],
):
  | { classOf: (price?: number) => string | null; problem?: undefined }
  | { classOf?: undefined; problem: string } {
  const id = newName ? undefined : (chosenId ?? round.share_class_id)
  if (!newName && !id) return { classOf: () => null }
  const stored = shareClasses.find((row) => row.id === id)
  if (!newName && !stored) {
    return { problem: 'The share class of this round is no longer on record.' }
  }

  const own = toNumber(stored?.original_issue_price ?? stored?.price_per_share)
  const isEmpty = toNumber(stored?.issued_shares) === 0
  const known = isEmpty ? 0 : own
  const price = known || terms.price_per_share || sold[0]?.price || own
  const isOwn = (at: number) => isSamePrice(at, price)
  const prices = { price_per_share: price, original_issue_price: price, conversion_price: price }
  const { shares } = totalOf(
    price,
    sold.filter((lot) => isOwn(lot.price)),
  )
  const main =
    draft.shareClass(id) ??
    draft.addClass({
      ...prices,
      name: newName ?? round.name,
      class_type: 'preferred',
      authorized_shares: shares,
      issued_shares: 0,
      // New money ranks beside the first of the others, until somebody says otherwise.
      seniority: Math.max(
        0,
        ...shareClasses
          .filter((row) => row.class_type === 'preferred' && !row.archived_at)
          .map((row: WaterfallClassRow) => toNumber(row.seniority)),
      ),
    })
  if (main.class_type !== 'preferred') return { classOf: () => main.id }
  if (stored && known === 0 && price > 0) {
    draft.change(main, prices)
    // More than the round sells may be authorized for those that follow.
    if (isEmpty) {
      draft.change(main, { authorized_shares: Math.max(main.authorized_shares, shares) })
    }
  }

  const series = new Map<number, string>()
  const standing = standingEntries(round.id, ledger)
  for (const [at, lots] of Map.groupBy(sold, (lot) => lot.price)) {
    if (isOwn(at)) continue
    // What the round has sold at this price before, to a SAFE that others join now.
    const before = standing.filter(
      ({ entry }) =>
        entry.share_class_id !== main.id && isSamePrice(toNumber(entry.price_per_share), at),
    )
    const row = draft.shareClass(before[0]?.entry.share_class_id)
    if (row) {
      const all = totalOf(at, [
        ...before.map(({ entry, left }) => ({
          price: at,
          shares: left,
          paid: (toNumber(entry.total_amount) * left) / toNumber(entry.shares),
        })),
        ...lots,
      ])
      draft.change(row, {
        ...pricesOf(all),
        authorized_shares: Math.max(row.authorized_shares, all.shares),
      })
      series.set(at, row.id)
    } else {
      const taken = new Set(series.values())
      series.set(at, addSeries(draft, main, stored, totalOf(at, lots), taken).id)
    }
  }
  return { classOf: (at = price) => series.get(at) ?? main.id }
}
