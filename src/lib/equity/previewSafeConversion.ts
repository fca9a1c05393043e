import {
  dividedBy,
  exact,
  type Fraction,
  isAbove,
  times,
  toDecimal,
  wholePart,
} from '#lib/fraction.ts'
import { toNumber } from '#lib/number.ts'
import { afterDiscount, type PriceSource, readTerm } from './conversion.ts'
import type { SafeInstrument } from './records.ts'

export interface SafeConversionPreview {
  inv: number
  cap?: number
  disc?: number
  pre?: number
  post?: number
  refPrice?: number
  capPrice?: number
  discountPrice?: number
  effectivePrice?: number
  priceSource?: PriceSource
  shares?: number
  newShares?: number
  impliedPost?: number
  ownershipPct?: number
  totalAfter?: number
  investorOwnershipBySharesPct?: number
  existingOwnershipBeforePct?: number
  existingOwnershipAfterPct?: number
  dilutionPct?: number
}

/**
 * One instrument's conversion by its own terms, against the shares that exist before it. Several
 * instruments dilute each other: what a round really issues comes from `convertAtRound`.
 */
export function previewSafeConversion(
  instrument: Omit<SafeInstrument, 'id' | 'investor_name'>,
  sharesBefore: number,
): SafeConversionPreview | undefined {
  const inv = toNumber(instrument.investment_amount)
  if (inv <= 0) return undefined
  const cap = readTerm(instrument.valuation_cap)
  const disc = readTerm(instrument.discount_percent)
  const pre = readTerm(instrument.pre_money_valuation)
  const post = readTerm(instrument.post_money_valuation)
  const valuation = pre ?? cap
  const impliedPost = post ?? (valuation && valuation + inv)
  const preview: SafeConversionPreview = {
    inv,
    cap,
    disc,
    pre,
    post,
    impliedPost,
    ownershipPct: impliedPost && (inv / impliedPost) * 100,
  }
  if (!(sharesBefore > 0)) return preview
  preview.existingOwnershipBeforePct = 100

  const perShare = (worth: number | undefined) =>
    worth && worth > 0 ? dividedBy(exact(worth), exact(sharesBefore)) : undefined
  const refPrice = perShare(valuation)
  const capPrice = perShare(cap && instrument.cap_type === 'post_money' ? cap - inv : cap)
  const discounted = afterDiscount(disc)
  const discountPrice = refPrice && discounted && times(refPrice, discounted)
  preview.refPrice = refPrice && toDecimal(refPrice)
  preview.capPrice = capPrice && toDecimal(capPrice)
  preview.discountPrice = discountPrice && toDecimal(discountPrice)

  const [price, source]: [Fraction | undefined, PriceSource] =
    capPrice && !(discountPrice && isAbove(capPrice, discountPrice))
      ? [capPrice, 'cap']
      : discountPrice
        ? [discountPrice, 'discount']
        : [refPrice, 'round']
  if (!price) return preview

  const shares = wholePart(dividedBy(exact(inv), price))
  const totalAfter = sharesBefore + shares
  const existingAfter = (sharesBefore / totalAfter) * 100
  return {
    ...preview,
    effectivePrice: toDecimal(price),
    priceSource: source,
    shares,
    newShares: shares,
    totalAfter,
    investorOwnershipBySharesPct: (shares / totalAfter) * 100,
    existingOwnershipAfterPct: existingAfter,
    dilutionPct: 100 - existingAfter,
  }
}
