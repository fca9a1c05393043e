import { percentOfWhole, roundTo, splitWhole, sum } from '#lib/number.ts'
import { type Claim, gainAt, gatherClaims, solveCommonValue } from './claims.ts'
import {
  type ClassPayout,
  keptParts,
  type ShareholderPayout,
  type WaterfallClass,
  type WaterfallExpenses,
  type WaterfallHolder,
  type WaterfallResult,
} from './waterfall.ts'

/** What a sale at this price pays to each class and holder, to the smallest unit of the currency. */
export const computeWaterfallPayouts = (
  exitValue: number,
  classes: readonly WaterfallClass[],
  holders: readonly WaterfallHolder[],
  expenses: WaterfallExpenses,
  digits = 2,
): WaterfallResult => preparePayouts(classes, holders, expenses, digits)(exitValue)

/**
 * For many prices of the same company: what doesn't depend on the price is worked out once. The
 * proceeds are split between the classes first. The holders' parts, of which there may be thousands,
 * follow when someone asks for them.
 */
export function preparePayouts(
  classes: readonly WaterfallClass[],
  holders: readonly WaterfallHolder[],
  expenses: WaterfallExpenses,
  digits = 2,
): (exitValue: number) => WaterfallResult {
  const { claims, of } = gatherClaims(classes, holders)
  const isHeld = claims.some(({ shares }) => shares > 0)
  const unit = 10 ** digits
  const invested = new Map<string, number>()
  for (const [i, { investedAmount }] of holders.entries()) {
    const id = classIdOf(of[i]!)
    invested.set(id, (invested.get(id) ?? 0) + investedAmount)
  }
  const linesOf = Map.groupBy(holders.keys(), (i) => of[i]!)

  return (price) => {
    const exitValue = Math.max(0, price)
    const deducted = deductionsFrom(exitValue, expenses, digits)
    const { netProceeds } = deducted
    const paid = payClaims(claims, netProceeds)
    const units = isHeld ? Math.round(netProceeds * unit) : 0
    const claimUnits = splitWhole(
      units,
      claims.map((claim) => claim.shares * paid.get(claim)!.each),
    )
    const totalDistributed = units / unit
    let lines: ShareholderPayout[] | undefined

    return {
      exitValue,
      ...deducted,
      totalDistributed,
      residual: roundTo(netProceeds - totalDistributed, digits),
      classPayout: classPayouts(classes, claims, claimUnits, paid, invested, unit),
      get shareholderPayouts() {
        if (lines) return lines
        lines = new Array<ShareholderPayout>(holders.length)
        for (const [position, claim] of claims.entries()) {
          const own = linesOf.get(claim) ?? []
          const parts = splitWhole(
            claimUnits[position]!,
            own.map((i) => holders[i]!.shares),
          )
          const className = claim.shareClass?.name ?? noClass.name
          for (const [k, i] of own.entries()) {
            lines[i] = holderPayout(holders[i]!, className, parts[k]! / unit, exitValue)
          }
        }
        return lines
      },
    }
  }
}

function holderPayout(
  { id, name, type, isRepaid, shares: held, investedAmount }: WaterfallHolder,
  className: string,
  payout: number,
  exitValue: number,
): ShareholderPayout {
  const pctOfExit = percentOfWhole(payout, exitValue)
  // Shares that were only worked out for this sale needn't be whole.
  const shares = isRepaid ? 0 : Math.floor(held)
  const line = { id, name, type, className, shares, payout, pctOfExit }
  return investedAmount > 0 ? { ...line, returnMultiple: payout / investedAmount } : line
}

const noClass = { id: 'none', name: 'No share class' }
const classIdOf = ({ shareClass }: Claim) => shareClass?.id ?? noClass.id

export function deductionsFrom(exitValue: number, expenses: WaterfallExpenses, digits: number) {
  const { carveKeep, escrowAmount } = keptParts(expenses)
  const taken = (amount: number, rest: number) =>
    roundTo(Math.min(Math.max(0, amount), rest), digits)
  const fee = taken((exitValue * expenses.bankerFeePct) / 100, exitValue)
  const escrow = taken(
    (exitValue * expenses.escrowHoldbackPct) / 100 + escrowAmount,
    exitValue - fee,
  )
  const rest = roundTo(exitValue - fee - escrow, digits)
  const carveOut = taken(rest * (1 - carveKeep), rest)
  return {
    netProceeds: roundTo(rest - carveOut, digits),
    expenses: fee,
    escrowHoldbackAmount: escrow,
    managementCarveOut: carveOut,
  }
}

interface Paid {
  /** What one share gets. */
  each: number
  /** The same by its kind: the preference, what comes on top of one, and what common shares get. */
  preference: number
  participation: number
  common: number
  converted: boolean
}

/** What one share of each claim gets. Payouts are rounded where they are paid out, not here. */
export function payClaims(claims: readonly Claim[], proceeds: number): Map<Claim, Paid> {
  const preferences = sum(claims.map(({ shares, preference }) => shares * preference))
  if (proceeds <= preferences) return payByRank(claims, proceeds)
  const commonValue = solveCommonValue(claims, proceeds)
  return new Map(
    claims.map((claim) => {
      const gain = gainAt(claim, commonValue)
      const converted = claim.preference > 0 && commonValue > claim.convertsFrom
      const keepsPreference = claim.preference > 0 && !converted
      const each = claim.preference + gain
      return [
        claim,
        keepsPreference
          ? { each, preference: claim.preference, participation: gain, common: 0, converted }
          : { each, preference: 0, participation: 0, common: each, converted },
      ]
    }),
  )
}

/** Too little for all preferences: the highest rank first, equal ranks in proportion. */
function payByRank(claims: readonly Claim[], proceeds: number): Map<Claim, Paid> {
  const paid = new Map<Claim, Paid>()
  const ranks = Map.groupBy(claims, ({ shareClass }) => shareClass?.seniority ?? 0)
  let rest = proceeds
  for (const [, rank] of [...ranks].sort(([a], [b]) => b - a)) {
    const due = sum(rank.map(({ shares, preference }) => shares * preference))
    const part = due > 0 ? Math.min(1, rest / due) : 0
    for (const claim of rank) {
      const preference = claim.preference * part
      paid.set(claim, {
        each: preference,
        preference,
        participation: 0,
        common: 0,
        converted: false,
      })
    }
    rest -= due * part
  }
  return paid
}

function classPayouts(
  classes: readonly WaterfallClass[],
  claims: readonly Claim[],
  claimUnits: readonly number[],
  paid: Map<Claim, Paid>,
  invested: Map<string, number>,
  unit: number,
): ClassPayout[] {
  const unitsOf = new Map(claims.map((claim, i) => [claim, claimUnits[i]!]))
  const claimsOf = Map.groupBy(claims, classIdOf)
  const listed = claimsOf.has(noClass.id) ? [...classes, noClass] : classes
  return listed.map(({ id, name }) => {
    const own = claimsOf.get(id) ?? []
    const units = sum(own.map((claim) => unitsOf.get(claim)!))
    const sumOf = (part: (paid: Paid) => number) =>
      sum(own.map((claim) => claim.shares * part(paid.get(claim)!)))
    const kinds = [
      sumOf(({ preference }) => preference),
      sumOf(({ participation }) => participation),
      sumOf(({ common }) => common),
    ]
    const [liquidationPref = 0, participation = 0, commonPayout = 0] = splitWhole(units, kinds).map(
      (amount) => amount / unit,
    )
    const total = units / unit
    const put = invested.get(id) ?? 0
    return {
      classId: id,
      className: name,
      liquidationPref,
      participation,
      commonPayout,
      total,
      returnMultiple: put > 0 ? total / put : 0,
      converted: own.some((claim) => claim.shares > 0 && paid.get(claim)!.converted),
    }
  })
}
