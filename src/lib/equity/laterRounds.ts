import { toNumber } from '#lib/number.ts'
import { loweredPrices } from './antiDilution.ts'
import { recordsOn } from './capTableOn.ts'
import {
  type CapTableDraft,
  type ClosingEffects,
  effectsOf,
  type NewTransaction,
  noonOf,
  type RoundJoined,
  withWrites,
} from './capTablePlan.ts'
import { buildCapTable } from './fullyDiluted.ts'
import type { RoundCloseRecords } from './planRoundClose.ts'
import type { FundingRound, Shareholder } from './records.ts'
import type { ClosedRound } from './reopenRound.ts'

/** The classes that somebody held. */
export const heldClasses = (
  shareholders: readonly Pick<Shareholder, 'shares' | 'share_class_id'>[],
): ReadonlySet<string | null | undefined> =>
  new Set(shareholders.filter((row) => toNumber(row.shares) > 0).map((row) => row.share_class_id))

/**
 * What is entered late, or taken back, counts on its own day: cheaper rounds that came since were worked out
 * from what was outstanding, so they lower conversion prices anew. Gives these rounds with what they do now.
 */
export function lowerSince(
  round: FundingRound,
  draft: CapTableDraft,
  records: RoundCloseRecords,
  /** What the plan adds to the ledger. */
  entries: readonly NewTransaction[],
  /** Classes that the plan gives a price: what lowered the one before says nothing of it. */
  pricedAnew: ReadonlySet<string> = new Set(),
): RoundJoined[] {
  const dayOf = ({ round_date: day }: FundingRound) => day ?? ''
  // A round without a day closes today.
  const own = round.round_date ?? records.today
  const later = records.rounds
    .filter((other) => other.status === 'closed' && dayOf(other) > own && effectsOf(other))
    .sort((a, b) => dayOf(a).localeCompare(dayOf(b)))
  if (later.length === 0) return []

  const pricesOf = (other: ClosedRound) =>
    effectsOf(other)!.conversion_prices.filter((price) => !pricedAnew.has(price.share_class_id))
  const now = {
    ...records,
    shareholders: withWrites(records.shareholders, draft.shareholders),
    shareClasses: withWrites(records.shareClasses, draft.shareClasses),
    rounds: records.rounds.map((other) =>
      later.includes(other)
        ? {
            ...other,
            closing_effects: { ...effectsOf(other), conversion_prices: pricesOf(other) },
          }
        : other,
    ),
  }
  const ledger = [
    ...(records.ledger ?? []),
    ...entries.map((entry, at) => ({ created_at: noonOf(records.today), ...entry, id: `${at}` })),
  ]
  /** What the rounds gone through so far have led to. */
  const prices = new Map<string, number | null>()
  const priceOf = (id: string) => draft.shareClass(id)?.conversion_price ?? null
  // Someone may have entered another price by hand, and that one stands.
  const last = new Map(
    later.flatMap(pricesOf).map(({ share_class_id: id, after }) => [id, after] as const),
  )
  const isByHand = (id: string) => last.has(id) && last.get(id) !== priceOf(id)

  const changed = later.flatMap((other): RoundJoined[] => {
    const then = recordsOn(dayOf(other), now, ledger, other.id)
    const shareClasses = then.shareClasses.map((row) => ({
      ...row,
      ...(prices.has(row.id) && { conversion_price: prices.get(row.id) }),
    }))
    const money = {
      newRoundPrice: toNumber(other.price_per_share),
      newRoundShares: toNumber(other.shares_issued),
    }
    const table = buildCapTable({ ...records, ...then, shareClasses, today: dayOf(other) })
    const held = heldClasses(then.shareholders)
    const before = pricesOf(other)
    const byHand = before.filter((price) => isByHand(price.share_class_id))
    // Whoever was protected only afterwards was not lowered then.
    const asked = new Set([
      ...pricedAnew,
      ...prices.keys(),
      ...before.map((price) => price.share_class_id),
    ])
    const lowered = loweredPrices(shareClasses, money, table).flatMap(
      ({ classId: id, newConversionPrice: after }): ClosingEffects['conversion_prices'] => {
        if (!held.has(id) || !asked.has(id) || isByHand(id)) return []
        const stood = shareClasses.find((row) => row.id === id)?.conversion_price
        return [{ share_class_id: id, before: stood == null ? null : toNumber(stood), after }]
      },
    )
    for (const { share_class_id: id, before: stood } of before) {
      if (!isByHand(id)) prices.set(id, prices.get(id) ?? stood)
    }
    for (const { share_class_id: id, after } of lowered) prices.set(id, after)

    const conversion_prices = [...byHand, ...lowered]
    const stored = effectsOf(other)!
    const isSame =
      conversion_prices.length === stored.conversion_prices.length &&
      conversion_prices.every((price) =>
        stored.conversion_prices.some(
          (one) =>
            one.share_class_id === price.share_class_id &&
            one.before === price.before &&
            one.after === price.after,
        ),
      )
    if (isSame) return []
    const closing_effects = { ...stored, conversion_prices }
    return [{ id: other.id, seen: other.updated_at, status: 'closed', closing_effects }]
  })
  for (const [id, price] of prices) {
    const row = draft.shareClass(id)
    if (row && row.conversion_price !== price) draft.change(row, { conversion_price: price })
  }
  return changed
}
