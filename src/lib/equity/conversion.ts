/**
 * How SAFEs and convertible notes become shares. Fractions of a share are never issued: each
 * instrument gets the whole shares that its money buys, and what is left over buys nothing.
 */
import {
  dividedBy,
  exact,
  type Fraction,
  isAbove,
  minus,
  plus,
  times,
  toDecimal,
  wholePart,
} from '#lib/fraction.ts'
import { sum, toNumber } from '#lib/number.ts'
import { noteConversionAmount } from './noteInterest.ts'
import type { Numeric, SafeInstrument } from './records.ts'

const zero = exact(0)
const one = exact(1)

export const isOutstanding = (
  instrument: Pick<SafeInstrument, 'status' | 'archived_at'>,
): boolean => instrument.status === 'outstanding' && !instrument.archived_at

/** An instrument that names the currency which the company has come to keep its books in needs no rate. */
export const inOwnCurrency = <Instrument extends Pick<SafeInstrument, 'currency'>>(
  instruments: readonly Instrument[],
  currency: string,
): Instrument[] =>
  instruments.map((one) => (one.currency === currency ? { ...one, currency: null } : one))

export type PriceSource = 'cap' | 'discount' | 'round'

/** A term that is empty or 0 was not agreed. */
export const readTerm = (value: Numeric): number | undefined => {
  const term = toNumber(value)
  return term > 0 ? term : undefined
}

/** What is left of a price after a discount; none is agreed at 0 % and none can be at 100 %. */
export function afterDiscount(percent: number | undefined): Fraction | undefined {
  if (!percent || percent >= 100) return undefined
  return dividedBy(minus(exact(100), exact(percent)), exact(100))
}

/** Shares that a term gives: a fixed number, or a part of all shares that exist after conversion. */
interface Claim {
  source: PriceSource
  /** The instrument whose terms it rests on. */
  termsOf?: string
  fixed: Fraction
  ofTotal: Fraction
}

const claimed = (claim: Claim, total: Fraction) => plus(claim.fixed, times(claim.ofTotal, total))

/** The claim that gives most; on equal shares the first. */
const bestClaim = (claims: Claim[], total: Fraction) =>
  claims.reduce((best, claim) =>
    isAbove(claimed(claim, total), claimed(best, total)) ? claim : best,
  )

/** A post-money cap promises a part of the company, a pre-money cap a price per existing share. */
function capClaim(amount: number, cap: number, capType: unknown, sharesBefore: number): Claim {
  const part = dividedBy(exact(amount), exact(cap))
  return capType === 'pre_money'
    ? { source: 'cap', fixed: times(part, exact(sharesBefore)), ofTotal: zero }
    : { source: 'cap', fixed: zero, ofTotal: part }
}

/**
 * All shares after conversion, each instrument taking its best claim; nothing when the promises
 * reach the whole company. The greater the total, the more a part of it gives against a fixed
 * number, so raising it step by step ends at the smallest total that satisfies all.
 */
function totalAfter(instruments: Claim[][], sharesBefore: number): Fraction | undefined {
  let total = exact(sharesBefore)
  for (;;) {
    let fixed = exact(sharesBefore)
    let ofTotal = zero
    for (const claims of instruments) {
      const best = bestClaim(claims, total)
      fixed = plus(fixed, best.fixed)
      ofTotal = plus(ofTotal, best.ofTotal)
    }
    if (!isAbove(one, ofTotal)) return undefined
    const next = dividedBy(fixed, minus(one, ofTotal))
    if (!isAbove(next, total)) return total
    total = next
  }
}

interface SafeConversionEstimate<Safe> {
  byName: Map<string, number>
  allocations: { safe: Safe; shares: number }[]
  totalShares: number
  unconvertible: { name: string; amount: number }[]
}

/** What the outstanding SAFEs and notes, with their interest, would hold if they converted at their caps. */
export function estimateSafeConversions<Safe extends SafeInstrument>(
  safes: readonly Safe[],
  sharesBefore: number,
  asOf?: string,
): SafeConversionEstimate<Safe> {
  const estimate: SafeConversionEstimate<Safe> = {
    byName: new Map(),
    allocations: [],
    totalShares: 0,
    unconvertible: [],
  }
  if (!(sharesBefore > 0)) return estimate

  const capped: { safe: Safe; claim: Claim }[] = []
  for (const safe of safes) {
    const amount = asOf ? noteConversionAmount(safe, asOf) : toNumber(safe.investment_amount)
    if (!isOutstanding(safe) || amount <= 0) continue
    const cap = toNumber(safe.valuation_cap)
    if (cap > 0) capped.push({ safe, claim: capClaim(amount, cap, safe.cap_type, sharesBefore) })
    else estimate.unconvertible.push({ name: safe.investor_name, amount })
  }
  const total = totalAfter(
    capped.map(({ claim }) => [claim]),
    sharesBefore,
  )
  if (!total) return estimate

  const isPreMoney = ({ safe }: { safe: Safe }) => Number(safe.cap_type === 'pre_money')
  for (const { safe, claim } of capped.sort((a, b) => isPreMoney(a) - isPreMoney(b))) {
    const shares = wholePart(claimed(claim, total))
    estimate.allocations.push({ safe, shares })
    estimate.byName.set(safe.investor_name, (estimate.byName.get(safe.investor_name) ?? 0) + shares)
    estimate.totalShares += shares
  }
  return estimate
}

/** An instrument in a sale: its money, and the caps that it may convert at. */
export interface CappedMoney {
  amount: number
  caps: readonly Pick<SafeInstrument, 'valuation_cap' | 'cap_type'>[]
  /** What its cap price counts as existing, where the cap doesn't count the conversions themselves. */
  sharesBefore: number
}

/**
 * The common shares that each would be paid for if all of these took shares in a sale. Nobody issues
 * them, so fractions count. Nothing when the promises reach the whole company.
 */
export function convertAtSale(
  converting: readonly CappedMoney[],
  sharesBefore: number,
): number[] | undefined {
  const claims = converting.map(({ amount, caps, sharesBefore: counted }) =>
    caps.map((term) => capClaim(amount, toNumber(term.valuation_cap), term.cap_type, counted)),
  )
  const total = totalAfter(claims, sharesBefore)
  return total && claims.map((own) => toDecimal(claimed(bestClaim(own, total), total), 10))
}

interface RoundTermsForConversion {
  /** All shares before the conversion, fully diluted. */
  sharesBefore: number
  /** The round's price per share; without one it follows from the pre-money valuation. */
  pricePerShare?: number
  preMoney?: number
  /** What the pool gains before the new money comes in: it lowers the round's price, not the caps. */
  poolIncrease?: number
  /** The day up to which notes earn interest. */
  asOf: string
}

export interface RoundConversion {
  pricePerShare: number
  /** All shares when the new money comes in, the converted ones included. */
  preRoundShares: number
  conversions: {
    id: string
    /** In the instrument's currency, as its price per share. */
    amount: number
    shares: number
    pricePerShare: number
    priceSource: PriceSource
    /** The instrument whose cap or discount counted: its own, or a later one's. */
    termsOf: string
  }[]
}

/**
 * Converts the outstanding instruments at a round, each at its best price: cap, discount or the
 * round's own. A most-favoured-nation instrument may take the terms of any that was issued after
 * it, so all are given, also those that `converts` leaves out. Money in another currency than the
 * company's buys nothing at the round's price, since nobody knows the rate; only a cap, which is in
 * the same currency, says what it gives. Nothing when the round has no price or the promises reach
 * the whole company.
 */
export function convertAtRound<Instrument extends SafeInstrument>(
  instruments: readonly Instrument[],
  {
    sharesBefore,
    pricePerShare = 0,
    preMoney = 0,
    poolIncrease = 0,
    asOf,
  }: RoundTermsForConversion,
  converts: (instrument: Instrument) => boolean = () => true,
): RoundConversion | undefined {
  if (!(sharesBefore > 0) || !(pricePerShare > 0 || preMoney > 0)) return undefined

  const atRoundPrice = (amount: Fraction, source: PriceSource): Claim => {
    if (pricePerShare > 0) {
      return { source, fixed: dividedBy(amount, exact(pricePerShare)), ofTotal: zero }
    }
    const part = dividedBy(amount, exact(preMoney))
    return { source, fixed: times(part, exact(poolIncrease)), ofTotal: part }
  }

  const converting = instruments
    .filter((instrument) => isOutstanding(instrument) && converts(instrument))
    .map((instrument) => ({ instrument, amount: noteConversionAmount(instrument, asOf) }))
    .filter(({ amount }) => amount > 0)
    .map(({ instrument, amount }) => {
      const claims: Claim[] = []
      const terms = termsFor(instrument, instruments)
      for (const term of terms) {
        const cap = toNumber(term.valuation_cap)
        if (cap <= 0) continue
        claims.push({
          ...capClaim(amount, cap, term.cap_type, sharesBefore),
          termsOf: term.id,
        })
      }
      if (instrument.currency) return { instrument, amount, claims }
      for (const term of terms) {
        const discounted = afterDiscount(readTerm(term.discount_percent))
        if (!discounted) continue
        const worth = dividedBy(exact(amount), discounted)
        claims.push({ ...atRoundPrice(worth, 'discount'), termsOf: term.id })
      }
      claims.push(atRoundPrice(exact(amount), 'round'))
      return { instrument, amount, claims }
    })
    .filter(({ claims }) => claims.length > 0)

  const total = totalAfter(
    converting.map(({ claims }) => claims),
    sharesBefore,
  )
  if (!total) return undefined

  const conversions = converting.map(({ instrument, amount, claims }) => {
    const best = bestClaim(claims, total)
    const shares = claimed(best, total)
    return {
      id: instrument.id,
      amount,
      shares: wholePart(shares),
      pricePerShare: toDecimal(dividedBy(exact(amount), shares)),
      priceSource: best.source,
      termsOf: best.termsOf ?? instrument.id,
    }
  })
  const preRoundShares = sharesBefore + sum(conversions.map(({ shares }) => shares))
  return {
    pricePerShare: pricePerShare > 0 ? pricePerShare : preMoney / (preRoundShares + poolIncrease),
    preRoundShares,
    conversions,
  }
}

/** Its own terms, and those that a most-favoured-nation instrument may take instead. */
export const termsFor = (
  instrument: SafeInstrument,
  all: readonly SafeInstrument[],
): SafeInstrument[] =>
  instrument.is_mfn
    ? [instrument, ...all.filter((other) => mayTakeTermsOf(other, instrument))]
    : [instrument]

const mayTakeTermsOf = (other: SafeInstrument, own: SafeInstrument): boolean =>
  Boolean(
    !other.archived_at &&
      own.issue_date &&
      (other.issue_date ?? '') > own.issue_date &&
      (other.currency ?? null) === (own.currency ?? null),
  )
