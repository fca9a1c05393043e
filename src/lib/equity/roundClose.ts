import { costOf } from '#lib/fraction.ts'
import { sum, toNumber } from '#lib/number.ts'
import type { FundingRound, Numeric } from './records.ts'

export interface SafeConversionDecision {
  safe_id: string
  /** The SAFE's version that the figures were worked out from. */
  seen: string
  shares: number
  price_per_share: number
  shareholder_name: string
  shareholder_email: string | null
}

export interface NewInvestorHolding {
  name: string
  email?: string | null
  shares: number
  price_per_share: number
  invested_amount: number
  type: 'vc'
  share_class_id: string | null
}

export interface ClosingTerms {
  raised_amount: number
  price_per_share: number
  shares_issued: number
  post_money_valuation: number
}

/** All that was typed, so that a close which waits for approval ends the same as a direct one. */
export interface RoundCloseRequest {
  round_id: string
  needs_approval: boolean
  safe_decisions: SafeConversionDecision[]
  /** The lead, or whoever invests alone. */
  new_investor: NewInvestorHolding | null
  /** Those who invest beside the lead, at the same price. What they bring may buy no whole number of shares. */
  other_investors?: (NewInvestorHolding & { amount: number })[]
  round_terms: ClosingTerms
  /** The class that the new money and the conversions go into. */
  share_class_id: string | null
  /** Names a class that comes into being with the close, in place of an existing one. */
  new_class_name?: string
}

export const investorsOf = ({
  new_investor: lead,
  other_investors: others = [],
}: RoundCloseRequest): NewInvestorHolding[] => (lead ? [lead, ...others] : others)

/** The new money as entered in the dialog. */
export interface NewMoney {
  raisedAmount: Numeric
  pricePerShare: Numeric
  /** Of all investors; what the others leave is the lead's. */
  shares: Numeric
  others?: readonly { name: string; email?: string | null; shares: number; amount: number }[]
  shareClassId: string | null
  newClassName?: string
}

export const leadOf = (round: FundingRound): string =>
  round.lead_investor?.trim() || `${round.name} — Lead`

export function roundCloseRequest(
  round: FundingRound,
  decisions: readonly SafeConversionDecision[],
  newMoney: NewMoney,
  approvalMode: boolean,
): RoundCloseRequest {
  const raised = Math.max(0, toNumber(newMoney.raisedAmount))
  const price = Math.max(0, toNumber(newMoney.pricePerShare))
  const shares = Math.max(0, Math.round(toNumber(newMoney.shares)))
  const preMoney = toNumber(round.pre_money_valuation)
  const others = (newMoney.others ?? []).filter((investor) => investor.shares > 0)
  const leadShares = shares - sum(others.map((investor) => investor.shares))
  const holding = (count: number) => ({
    shares: count,
    price_per_share: price,
    invested_amount: costOf(count, price),
    type: 'vc' as const,
    share_class_id: newMoney.shareClassId,
  })
  return {
    round_id: round.id,
    needs_approval: approvalMode && decisions.length > 0,
    safe_decisions: decisions.map((decision) => ({
      safe_id: decision.safe_id,
      seen: decision.seen,
      shares: decision.shares,
      price_per_share: decision.price_per_share,
      shareholder_name: decision.shareholder_name,
      shareholder_email: decision.shareholder_email,
    })),
    new_investor: leadShares > 0 ? { name: leadOf(round), ...holding(leadShares) } : null,
    ...(others.length > 0 && {
      other_investors: others.map(({ name, email, shares: own, amount }) => ({
        name: name.trim(),
        email: email ?? null,
        amount,
        ...holding(own),
      })),
    }),
    round_terms: {
      raised_amount: raised,
      price_per_share: price,
      shares_issued: shares,
      post_money_valuation: preMoney > 0 ? preMoney + raised : toNumber(round.post_money_valuation),
    },
    share_class_id: newMoney.shareClassId,
    new_class_name: newMoney.newClassName?.trim() || undefined,
  }
}
