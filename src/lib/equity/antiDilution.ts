import { toNumber } from '#lib/number.ts'
import type { FullyDilutedCapTable } from './fullyDiluted.ts'
import type { ShareClass } from './records.ts'

export const antiDilutionLabels = {
  none: 'None',
  full_ratchet: 'Full ratchet',
  broad_based_wa: 'Broad-based weighted average',
  narrow_based_wa: 'Narrow-based weighted average',
} as const

type AntiDilutionType = keyof typeof antiDilutionLabels

export interface NewRoundTerms {
  newRoundPrice: number
  newRoundShares: number
  outstandingSharesBroad: number
  outstandingSharesNarrow: number
}

export interface AntiDilutionAdjustment {
  classId: string
  className: string
  type: AntiDilutionType
  oldConversionPrice: number
  newConversionPrice: number
  originalIssuePrice: number
  /** Common shares for one preferred share. */
  conversionRatio: number
  newCommonEquivalentShares: number
  triggered: boolean
  reason: string
}

/** A protection under any other name counts as narrow-based, the stronger of the two averages. */
export function antiDilutionType(stored: string | null | undefined): AntiDilutionType {
  const type = stored?.trim().toLowerCase() || 'none'
  return type in antiDilutionLabels ? (type as AntiDilutionType) : 'narrow_based_wa'
}

/**
 * What counts as outstanding before a round, in common shares: everything fully diluted, or the
 * issued shares alone.
 */
export const weightedAverageBases = (before: FullyDilutedCapTable) => ({
  outstandingSharesBroad: before.fullyDilutedShares,
  outstandingSharesNarrow: before.issuedAsCommon,
})

/** Common shares for one share of a class. */
const ratioAt = (issuePrice: number, conversionPrice: number): number =>
  conversionPrice > 0 ? issuePrice / conversionPrice : 1

/** At what price a class converts. One that was never adjusted does it at the price it was issued for. */
export function conversionTerms(
  shareClass: Pick<ShareClass, 'original_issue_price' | 'price_per_share' | 'conversion_price'>,
) {
  const issuePrice = toNumber(shareClass.original_issue_price ?? shareClass.price_per_share)
  const conversionPrice = toNumber(shareClass.conversion_price ?? issuePrice)
  const originalIssuePrice = issuePrice || conversionPrice
  const conversionRatio = ratioAt(originalIssuePrice, conversionPrice)
  return { conversionPrice, originalIssuePrice, conversionRatio }
}

/** How a class's conversion price answers to a new round that is cheaper than it. */
export function computeAntiDilution(
  shareClass: ShareClass,
  round: NewRoundTerms,
): AntiDilutionAdjustment {
  const type = antiDilutionType(shareClass.anti_dilution)
  const { conversionPrice: oldPrice, originalIssuePrice } = conversionTerms(shareClass)
  const issued = Math.max(0, toNumber(shareClass.issued_shares))

  const result = (newPrice: number, reason: string): AntiDilutionAdjustment => {
    const conversionRatio = ratioAt(originalIssuePrice, newPrice)
    return {
      classId: shareClass.id,
      className: shareClass.name,
      type,
      oldConversionPrice: oldPrice,
      newConversionPrice: newPrice,
      originalIssuePrice,
      conversionRatio,
      newCommonEquivalentShares: issued * conversionRatio,
      triggered: newPrice < oldPrice - 0.000_000_001,
      reason,
    }
  }

  const { newRoundPrice, newRoundShares } = round
  if (type === 'none') return result(oldPrice, 'No anti-dilution protection')
  if (!(oldPrice > 0 && newRoundPrice > 0 && newRoundShares > 0)) {
    return result(oldPrice, 'Insufficient pricing data')
  }
  if (newRoundPrice >= oldPrice) {
    return result(
      oldPrice,
      'New round priced at or above conversion price — not a down round for this class',
    )
  }
  if (type === 'full_ratchet') {
    return result(
      newRoundPrice,
      `Full ratchet → conversion price reset to new round price (${newRoundPrice.toFixed(4)})`,
    )
  }

  const broad = type === 'broad_based_wa'
  const base = Math.max(0, broad ? round.outstandingSharesBroad : round.outstandingSharesNarrow)
  const atOldPrice = (newRoundShares * newRoundPrice) / oldPrice
  const average = (oldPrice * (base + atOldPrice)) / (base + newRoundShares)
  const outstanding = Math.round(base).toLocaleString('en-US')
  return result(
    Math.min(Math.max(average, newRoundPrice), oldPrice),
    `${broad ? 'Broad' : 'Narrow'}-based weighted average: NCP = ${oldPrice.toFixed(4)} × ` +
      `((${outstanding} + ${atOldPrice.toFixed(2)}) / (${outstanding} + ${newRoundShares.toLocaleString('en-US')}))`,
  )
}

/** The classes whose conversion price a new round lowers. */
export const loweredPrices = (
  shareClasses: readonly ShareClass[],
  round: Pick<NewRoundTerms, 'newRoundPrice' | 'newRoundShares'>,
  before: FullyDilutedCapTable,
): AntiDilutionAdjustment[] =>
  shareClasses
    .map((row) => computeAntiDilution(row, { ...round, ...weightedAverageBases(before) }))
    .filter(({ triggered }) => triggered)
