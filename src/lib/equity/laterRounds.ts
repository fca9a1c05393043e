/**
 * What is entered late, or taken back, counts on its own day. Cheaper rounds that came since have lowered
 * conversion prices by what was outstanding then, so they lower them anew.
 */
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

type Lowered = ClosingEffects['conversion_prices'][number]

const dayOf = ({ round_date: day }: FundingRound) => day ?? ''

/** The classes that somebody holds. */
export const heldClasses = (
  shareholders: readonly Pick<Shareholder, 'shares' | 'share_class_id'>[],
): ReadonlySet<string | null | undefined> =>
  new Set(shareholders.filter((row) => toNumber(row.shares) > 0).map((row) => row.share_class_id))

/** What each round lowers, one after the other, worked out from what stood on its day. */
function lowerInTurn(later: readonly ClosedRound[], records: RoundCloseRecords): Lowered[][] {
  const prices = new Map<string, number | null>()
  return later.map((round) => {
    const today = dayOf(round)
    const then = recordsOn(today, records, records.ledger ?? [], round.id)
    const shareClasses = then.shareClasses.map((row) => {
      const price = row.conversion_price == null ? null : toNumber(row.conversion_price)
      return { ...row, conversion_price: prices.get(row.id) ?? price }
    })
    const held = heldClasses(then.shareholders)
    const money = {
      newRoundPrice: toNumber(round.price_per_share),
      newRoundShares: toNumber(round.shares_issued),
    }
    const table = buildCapTable({ ...records, ...then, shareClasses, today })
    const before = new Map(shareClasses.map((row) => [row.id, row.conversion_price]))
    return loweredPrices(shareClasses, money, table)
      .filter(({ classId }) => held.has(classId))
      .map(({ classId: id, newConversionPrice: after }) => {
        prices.set(id, after)
        return { share_class_id: id, before: before.get(id) ?? null, after }
      })
  })
}

const ofClass = (id: string, rounds: readonly (readonly Lowered[])[]) =>
  rounds.map((lowered) => lowered.find((price) => price.share_class_id === id))

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/** Gives the rounds after this one with what they lower now, and changes the prices of the draft. */
export function lowerSince(
  round: FundingRound,
  draft: CapTableDraft,
  records: RoundCloseRecords,
  /** What the plan adds to the ledger. */
  entries: readonly NewTransaction[],
  /** Classes that the plan gives a price: what lowered the one before says nothing of it. */
  pricedAnew: ReadonlySet<string> = new Set(),
): RoundJoined[] {
  // A round without a day closes today.
  const own = round.round_date ?? records.today
  const later = records.rounds
    .filter((other) => other.status === 'closed' && dayOf(other) > own && effectsOf(other))
    .sort((a, b) => dayOf(a).localeCompare(dayOf(b)))
  if (later.length === 0) return []

  const stored = later.map((other) =>
    effectsOf(other)!.conversion_prices.map(
      ({ share_class_id, before, after }): Lowered => ({ share_class_id, before, after }),
    ),
  )
  const still = stored.map((lowered) =>
    lowered.filter((price) => !pricedAnew.has(price.share_class_id)),
  )
  const worked = lowerInTurn(later, records)
  const anew = lowerInTurn(later, {
    ...records,
    shareholders: withWrites(records.shareholders, draft.shareholders),
    shareClasses: withWrites(records.shareClasses, draft.shareClasses),
    rounds: records.rounds.map((other) => {
      const conversion_prices = still[later.indexOf(other)]
      return conversion_prices
        ? { ...other, closing_effects: { ...effectsOf(other), conversion_prices } }
        : other
    }),
    ledger: [
      ...(records.ledger ?? []),
      ...entries.map((entry, at) => ({ created_at: noonOf(records.today), ...entry, id: `${at}` })),
    ],
  })

  // Where today's records don't give what a round did then, such as a price that was entered by hand, that stands.
  const isKnown = (id: string) => {
    const last = ofClass(id, still).findLast((price) => price)
    return (
      isSame(ofClass(id, still), ofClass(id, worked)) &&
      (!last || last.after === draft.shareClass(id)?.conversion_price)
    )
  }
  const changing = new Set(
    draft.shareClasses.map(({ id }) => id).filter((id) => pricedAnew.has(id) || isKnown(id)),
  )
  for (const id of changing) {
    const first = ofClass(id, still).find((price) => price)
    const last = ofClass(id, anew).findLast((price) => price)
    const row = draft.shareClass(id)!
    const price = last ? last.after : first ? first.before : row.conversion_price
    if (price !== row.conversion_price) draft.change(row, { conversion_price: price })
  }
  return later.flatMap((other, at): RoundJoined[] => {
    const conversion_prices = [
      ...still[at]!.filter((price) => !changing.has(price.share_class_id)),
      ...anew[at]!.filter((price) => changing.has(price.share_class_id)),
    ]
    if (isSame(conversion_prices, stored[at])) return []
    const closing_effects = { ...effectsOf(other)!, conversion_prices }
    return [{ id: other.id, seen: other.updated_at, status: 'closed', closing_effects }]
  })
}
