import { toNumber } from '#lib/number.ts'
import { computeAntiDilution, conversionTerms, weightedAverageBases } from './antiDilution.ts'
import { recordsOn } from './capTableOn.ts'
import {
  type CapTableDraft,
  type ClosingEffects,
  effectsOf,
  type RoundJoined,
  type ShareClassWrite,
} from './capTablePlan.ts'
import { buildCapTable } from './fullyDiluted.ts'
import type { RoundCloseRecords } from './planRoundClose.ts'
import type { FundingRound } from './records.ts'
import type { ClosedRound } from './reopenRound.ts'

/**
 * What is entered late stands where it would have stood: cheaper rounds that came since have lowered its
 * conversion price, too. Gives these rounds with what they did to it.
 */
export function lowerSince(
  round: FundingRound,
  /** The classes at the prices that were paid, and the shares that came into each. */
  joined: ReadonlyMap<ShareClassWrite, number>,
  draft: CapTableDraft,
  records: RoundCloseRecords,
): RoundJoined[] {
  const dayOf = ({ round_date: day }: FundingRound) => day ?? ''
  // A round without a day closes today.
  const own = round.round_date ?? records.today
  const later = records.rounds
    .filter((other) => other.status === 'closed' && dayOf(other) > own)
    .sort((a, b) => dayOf(a).localeCompare(dayOf(b)))
  return later.flatMap((other) => {
    const effects = effectsOf(other)
    if (!effects) return []
    const added = [...joined].reduce(
      (sum, [row, shares]) => sum + shares * conversionTerms(row).conversionRatio,
      0,
    )
    const bases = basesOf(other, records)
    const terms = {
      newRoundPrice: toNumber(other.price_per_share),
      newRoundShares: toNumber(other.shares_issued),
      outstandingSharesBroad: bases.outstandingSharesBroad + added,
      outstandingSharesNarrow: bases.outstandingSharesNarrow + added,
    }
    const lowered: ClosingEffects['conversion_prices'] = []
    for (const row of joined.keys()) {
      const stored = records.shareClasses.find(({ id }) => id === row.id)
      const adjusted = computeAntiDilution({ ...stored, ...row }, terms)
      if (!adjusted.triggered) continue
      const after = adjusted.newConversionPrice
      lowered.push({ share_class_id: row.id, before: row.conversion_price, after })
      draft.change(row, { conversion_price: after })
    }
    const ids = new Set([...joined.keys()].map(({ id }) => id))
    const others = effects.conversion_prices.filter((price) => !ids.has(price.share_class_id))
    if (lowered.length === 0 && others.length === effects.conversion_prices.length) return []
    const closing_effects = { ...effects, conversion_prices: [...others, ...lowered] }
    return [{ id: other.id, seen: other.updated_at, status: 'closed', closing_effects }]
  })
}

/** What was outstanding when a round closed. */
function basesOf(round: ClosedRound, records: RoundCloseRecords) {
  const day = round.round_date ?? records.today
  const then = recordsOn(day, records, records.ledger ?? [], round.id)
  return weightedAverageBases(buildCapTable({ ...records, ...then, today: day }))
}
