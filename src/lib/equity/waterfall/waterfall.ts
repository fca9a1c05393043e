/** What a sale pays to whom: the records that the payout engine, its breakpoints and their screens share. */
import { clamp, toNumber } from '#lib/number.ts'
import { conversionTerms } from '../antiDilution.ts'
import type { Numeric, ShareClass } from '../records.ts'

export interface WaterfallClass {
  id: string
  name: string
  classType: string
  issuedShares: number
  pricePerShare: number
  /** A multiple of the issue price. */
  liquidationPreference: number
  /** The larger number is paid first. */
  seniority: number
  isParticipating: boolean
  /** The most that a participating share gets before it converts, its preference included. */
  participationCap?: number
  votesPerShare: number
  /** Common shares that one share converts into; 1 where nothing else is said. */
  conversionRatio?: number
}

/** Some shares of one class in one hand, or the right to buy them. */
export interface WaterfallHolder {
  id: string
  name: string
  type: string
  shares: number
  shareClassId: string | null
  investedAmount: number
  /** What an option or warrant still costs its holder for each share. */
  strikePrice?: number
  /** What was paid for each share, where that isn't the price of its class. */
  issuePrice?: number
  /** Takes the money and no shares. */
  isRepaid?: boolean
}

export interface WaterfallExpenses {
  bankerFeePct: number
  escrowHoldbackPct: number
  managementCarveOutPct?: number
  escrowHoldbackAmount?: number
}

export const breakpointLabels: Record<string, string> = {
  preference_exhausted: 'Preference Exhausted',
  conversion_switch: 'Conversion Switch',
  cap_reached: 'Participation Cap Reached',
}

export interface WaterfallBreakpoint {
  /** In whole currency units. */
  exitValue: number
  classId: string
  className: string
  event: 'preference_exhausted' | 'conversion_switch' | 'cap_reached'
  description: string
}

export interface ClassPayout {
  classId: string
  className: string
  liquidationPref: number
  participation: number
  commonPayout: number
  total: number
  /** 0 where nothing was invested. */
  returnMultiple: number
  converted: boolean
}

export interface ShareholderPayout {
  id: string
  name: string
  type: string
  className: string
  shares: number
  payout: number
  pctOfExit: number
  returnMultiple?: number
}

/** The exit value is the sum of expenses, escrow, carve-out, what is distributed and the residual. */
export interface WaterfallResult {
  exitValue: number
  netProceeds: number
  expenses: number
  escrowHoldbackAmount: number
  managementCarveOut: number
  totalDistributed: number
  /** What nobody has a claim to. */
  residual: number
  classPayout: ClassPayout[]
  shareholderPayouts: ShareholderPayout[]
}

/** A share class as it is stored, or with someone's own assumptions laid over it. */
export interface WaterfallClassRow extends ShareClass {
  liquidation_preference?: Numeric
  participation_type?: string | null
  is_participating?: boolean | null
  participation_cap?: Numeric
  seniority?: Numeric
}

export function toWaterfallClass(row: WaterfallClassRow): WaterfallClass {
  const type = row.participation_type
  const cap = type === 'capped' && row.participation_cap != null
  const issuePrice = toNumber(row.original_issue_price ?? row.price_per_share)
  return {
    id: row.id,
    name: row.name,
    classType: row.class_type,
    issuedShares: toNumber(row.issued_shares),
    pricePerShare: issuePrice,
    liquidationPreference: toNumber(row.liquidation_preference ?? 1),
    seniority: toNumber(row.seniority),
    isParticipating:
      type === 'capped' ||
      type === 'full' ||
      (type !== 'non_participating' && row.is_participating === true),
    ...(cap && { participationCap: toNumber(row.participation_cap) }),
    votesPerShare: toNumber(row.votes_per_share ?? 1),
    conversionRatio: conversionTerms(row).conversionRatio,
  }
}

/** Common shares carry a price too, but only preferred ones a preference. */
export const preferencePerShare = (shareClass: WaterfallClass): number =>
  shareClass.classType === 'preferred'
    ? shareClass.pricePerShare * shareClass.liquidationPreference
    : 0

/** The exit value at which this much is left for the holders; where nothing ever is, the amount itself. */
export function grossUpToExit(amount: number, expenses: WaterfallExpenses): number {
  const { keep, carveKeep, escrowAmount } = keptParts(expenses)
  return keep * carveKeep > 0 ? (amount / carveKeep + escrowAmount) / keep : amount
}

/**
 * What the deductions leave: fee and escrow come off the whole price, then the fixed escrow, and the
 * carve-out off the rest.
 */
export const keptParts = (expenses: WaterfallExpenses) => ({
  keep: 1 - (expenses.bankerFeePct + expenses.escrowHoldbackPct) / 100,
  carveKeep: 1 - clamp(expenses.managementCarveOutPct ?? 0, 0, 100) / 100,
  escrowAmount: Math.max(0, expenses.escrowHoldbackAmount ?? 0),
})
