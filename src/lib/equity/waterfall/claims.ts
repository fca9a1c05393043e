/**
 * How much a share gets follows from one number: what a common share gets. Each kind of share has a
 * claim that starts at its preference and rises with that number, flat or steeper between a few
 * bends. The common share's value is the one at which all claims add up to the proceeds; nobody
 * would do better by converting, or by not converting, at any other.
 */
import { preferencePerShare, type WaterfallClass, type WaterfallHolder } from './waterfall.ts'

export interface Claim {
  /** Undefined for shares of no known class, which count as common. */
  shareClass?: WaterfallClass
  shares: number
  preference: number
  /** What each further unit of the common share's value adds, from there on. */
  bends: { from: number; slope: number }[]
  /** The common share's value from which the class takes its shares as common. */
  convertsFrom: number
}

function claimOf(
  known: WaterfallClass | undefined,
  { strikePrice = 0, issuePrice, isRepaid }: WaterfallHolder,
): Claim {
  const shareClass =
    known && issuePrice !== undefined ? { ...known, pricePerShare: issuePrice } : known
  const ratio = (shareClass?.conversionRatio ?? 1) || 1
  const preference = strikePrice || !shareClass ? 0 : preferencePerShare(shareClass)
  const claim = { shareClass: known, shares: 0, preference }
  if (isRepaid) return { ...claim, bends: [], convertsFrom: Infinity }
  if (preference === 0) {
    const from = strikePrice / ratio
    return { ...claim, bends: [{ from, slope: ratio }], convertsFrom: 0 }
  }
  const { isParticipating, participationCap, pricePerShare } = shareClass!
  if (!isParticipating) {
    const convertsFrom = preference / ratio
    return { ...claim, bends: [{ from: convertsFrom, slope: ratio }], convertsFrom }
  }
  const bends = [{ from: 0, slope: ratio }]
  if (participationCap === undefined) return { ...claim, bends, convertsFrom: Infinity }
  const cap = Math.max(preference, pricePerShare * participationCap)
  const convertsFrom = cap / ratio
  bends.push({ from: (cap - preference) / ratio, slope: -ratio })
  bends.push({ from: convertsFrom, slope: ratio })
  return { ...claim, bends, convertsFrom }
}

/** What one share of this kind gets beside its preference. */
export const gainAt = ({ bends }: Claim, commonValue: number): number =>
  bends.reduce((gain, { from, slope }) => gain + Math.max(0, commonValue - from) * slope, 0)

/** What all claims add up to. */
export const totalAt = (claims: readonly Claim[], commonValue: number): number =>
  claims.reduce(
    (total, claim) => total + claim.shares * (claim.preference + gainAt(claim, commonValue)),
    0,
  )

/** The holders' claims, those of the same kind as one; `of` finds a holder's. */
export function gatherClaims(
  classes: readonly WaterfallClass[],
  holders: readonly WaterfallHolder[],
) {
  const byId = new Map(classes.map((shareClass) => [shareClass.id, shareClass]))
  const claims = new Map<string, Claim>()
  const of = holders.map((holder) => {
    const { shareClassId, strikePrice, issuePrice, isRepaid = false } = holder
    const shareClass = byId.get(shareClassId ?? '')
    const key = `${shareClass?.id} ${strikePrice || 0} ${issuePrice} ${isRepaid}`
    let claim = claims.get(key)
    if (!claim) {
      claim = claimOf(shareClass, holder)
      claims.set(key, claim)
    }
    claim.shares += holder.shares
    return claim
  })
  return { claims: [...claims.values()], of }
}

/** The common share's value at which the claims add up to the proceeds, which exceed the preferences. */
export function solveCommonValue(claims: readonly Claim[], proceeds: number): number {
  const bends = claims
    .filter(({ shares }) => shares > 0)
    .flatMap(({ shares, bends }) =>
      bends.map(({ from, slope }) => ({ from, rise: slope * shares })),
    )
    .sort((a, b) => a.from - b.from)
  let total = totalAt(claims, 0)
  let value = 0
  let rise = 0
  for (const bend of bends) {
    const next = total + (bend.from - value) * rise
    if (next >= proceeds) break
    total = next
    value = bend.from
    rise += bend.rise
  }
  return rise > 0 ? value + (proceeds - total) / rise : value
}
