import type { Day } from '#lib/day.ts'
import { type CapTableAfter, capTableAfterClosing } from '#lib/equity/afterClosing.ts'
import { convertAtRound, isOutstanding, type PriceSource } from '#lib/equity/conversion.ts'
import { type RoundCloseRequest, roundCloseRequest } from '#lib/equity/roundClose.ts'
import { closingDay } from '#lib/equity/rounds.ts'
import { isConvertibleRound } from '#lib/notes/tagLines.ts'
import { roundTo, sum, toNumber, wholeShares } from '#lib/number.ts'
import type { Capital } from '../parts/useCapTable.ts'
import type { FundingRound } from '../records/rounds.ts'
import type { SafeInstrument } from '../records/safes.ts'
import { formerInvestors } from './formerInvestors.ts'

interface EnteredConversion {
  converts?: boolean
  shares?: string
  price?: string
  /** The version of the SAFE that the figures were entered for. */
  seen?: string
}

/** Who invests beside the lead, and how much. */
export interface EnteredInvestor {
  name: string
  email?: string | null
  amount: string
}

/** What was entered. A figure that was not follows from the terms of the round and the SAFEs. */
export interface ClosingForm {
  raised: string
  price?: string
  shares?: string
  /** A class, or the one that comes into being with the close. */
  classId: string
  className: string
  safes: Record<string, EnteredConversion>
  investors: EnteredInvestor[]
  needsApproval: boolean
}

export const newClass = '__new__'

export interface ConversionLine {
  safe: SafeInstrument
  /** With a note's interest. */
  amount: number
  source?: PriceSource
  converts: boolean
  shares: string
  price: string
  /** The version of the SAFE behind these figures. */
  seen: string
}

export interface ClosingProposal {
  price: string
  /** Of all investors. */
  shares: string
  /** Of each beside the lead, in the order in which they were entered. */
  otherShares: number[]
  lines: ConversionLine[]
  /** Why the terms give no figures. */
  problem?: string
}

/** Whether a request still says what the terms give: no SAFE and no valuation has changed since. */
export const isAsSent = (
  { safe_decisions: decisions, round_terms: terms }: RoundCloseRequest,
  round: FundingRound,
  safes: readonly SafeInstrument[],
): boolean =>
  (!(round.pre_money_valuation > 0) ||
    round.pre_money_valuation + terms.raised_amount === terms.post_money_valuation) &&
  decisions.every(({ safe_id, seen }) =>
    safes.some(({ id, updated_at }) => id === safe_id && updated_at === seen),
  )

/** The form as a round opens it, or as it was last entered. Figures that no longer fit are left out. */
export function closingForm(
  round: FundingRound,
  capital: Pick<Capital, 'shareClasses' | 'safes' | 'shareholders' | 'roundEntries'>,
  last?: RoundCloseRequest,
): ClosingForm {
  const { shareClasses, safes } = capital
  const className = last?.new_class_name ?? `${round.name} Preferred`
  const classId = last ? last.share_class_id : round.share_class_id
  const isOpen = shareClasses.some(({ id, archived_at }) => id === classId && !archived_at)
  const form: ClosingForm = {
    raised: String(last?.round_terms.raised_amount ?? (round.raised_amount || '')),
    classId: classId && isOpen ? classId : newClass,
    className,
    safes: {},
    investors: formerInvestors(round, capital),
    needsApproval: last !== undefined,
  }
  const decisions = new Map(last?.safe_decisions.map((decision) => [decision.safe_id, decision]))
  if (!last || !isAsSent(last, round, safes)) {
    const { price_per_share: price, shares_issued: shares } = round
    return {
      ...form,
      ...(price > 0 && { price: String(price) }),
      ...(shares > 0 && { shares: String(shares) }),
      safes: last
        ? Object.fromEntries(safes.map(({ id }) => [id, { converts: decisions.has(id) }]))
        : {},
    }
  }
  return {
    ...form,
    investors: (last.other_investors ?? []).map(({ name, email, amount }) => ({
      name,
      email,
      amount: String(amount),
    })),
    price: String(last.round_terms.price_per_share),
    shares: String(last.round_terms.shares_issued),
    safes: Object.fromEntries(
      safes.map(({ id }) => {
        const decision = decisions.get(id)
        return [
          id,
          decision
            ? {
                converts: true,
                shares: String(decision.shares),
                price: String(decision.price_per_share),
                seen: decision.seen,
              }
            : { converts: false },
        ]
      }),
    ),
  }
}

/** A price as it is agreed: four decimals, or more where they would be zeros. */
function quotedPrice(price: number): number {
  const zeros = price > 0 && price < 0.1 ? -Math.floor(Math.log10(price)) - 1 : 0
  return roundTo(price, 4 + zeros)
}

/** Whoever converts at the round's own price gets exactly that, and with it the class that it sells. */
const priceOf = (
  line: { priceSource: PriceSource; pricePerShare: number },
  roundPrice: number,
): number => (line.priceSource === 'round' ? roundPrice : quotedPrice(line.pricePerShare))

/** What closing the round gives everyone, worked out from the terms and what was entered. */
export function proposeClosing(
  form: ClosingForm,
  round: FundingRound,
  capital: Omit<Capital, 'issuedOnly'>,
  today: Day,
): ClosingProposal {
  const { table, safes } = capital
  const sharesBefore = table.fullyDilutedShares
  const raised = toNumber(form.raised)
  const pool = round.pool_increase_shares
  if (isConvertibleRound(round.notes)) return { price: '', shares: '', otherShares: [], lines: [] }

  const outstanding = safes.filter(isOutstanding)
  const day = closingDay(round, today)
  // One that is younger than the round stays outstanding, unless somebody says otherwise.
  const converts = (safe: SafeInstrument) =>
    form.safes[safe.id]?.converts ??
    !(toNumber(safe.qualified_financing_threshold) > raised || (safe.issue_date ?? '') > day)
  const convertAt = (pricePerShare: number) => {
    const terms = {
      sharesBefore,
      pricePerShare,
      preMoney: round.pre_money_valuation,
      poolIncrease: round.pool_timing === 'post_money' ? 0 : pool,
      asOf: day,
    }
    return convertAtRound(safes, terms, converts)
  }
  // Everything else is worked out from the price that people see, so that they can check it.
  const agreed = toNumber(form.price)
  const price = agreed > 0 ? agreed : quotedPrice(convertAt(0)?.pricePerShare ?? 0)
  const conversion = price > 0 ? convertAt(price) : undefined

  const byId = new Map(conversion?.conversions.map((line) => [line.id, line]))
  const lines = outstanding.map((safe): ConversionLine => {
    const proposed = byId.get(safe.id)
    const entered = form.safes[safe.id]
    return {
      safe,
      amount: proposed?.amount ?? safe.investment_amount,
      source: proposed?.priceSource,
      converts: converts(safe),
      seen: entered?.seen ?? safe.updated_at,
      shares: entered?.shares ?? proposed?.shares.toString() ?? '',
      // A price in another currency has to be entered in the company's own.
      price: entered?.price ?? (proposed && !safe.currency ? String(priceOf(proposed, price)) : ''),
    }
  })
  const otherShares = form.investors.map(({ amount }) => wholeShares(toNumber(amount), price))
  const lead = raised - sum(form.investors.map(({ amount }) => toNumber(amount)))
  const shares = form.shares ?? String(wholeShares(lead, price) + sum(otherShares) || '')
  return {
    price: form.price ?? (price > 0 ? String(price) : ''),
    shares,
    otherShares,
    lines,
    problem: conversion ? undefined : problemOf(sharesBefore, price || round.pre_money_valuation),
  }
}

function problemOf(sharesBefore: number, worth: number): string {
  if (!(sharesBefore > 0)) return 'Add the founders’ shares first: prices follow from them.'
  return worth > 0
    ? 'The SAFEs promise the whole company. Check their caps.'
    : 'Enter the price per share, or the pre-money valuation in the terms of the round.'
}

/** The request behind the form, as its figures stand on the screen. */
export function requestOf(
  form: ClosingForm,
  { price, shares, otherShares, lines }: ClosingProposal,
  round: FundingRound,
): RoundCloseRequest {
  const decisions = lines
    .filter((line) => line.converts)
    .map((line) => ({
      safe_id: line.safe.id,
      seen: line.seen,
      shares: toNumber(line.shares),
      price_per_share: toNumber(line.price),
      shareholder_name: line.safe.investor_name,
      shareholder_email: line.safe.investor_email,
    }))
  const issues = decisions.length > 0 || toNumber(shares) > 0
  const isNew = issues && form.classId === newClass
  const newMoney = {
    raisedAmount: form.raised,
    pricePerShare: price,
    shares,
    others: form.investors.map(({ name, email, amount }, i) => ({
      name,
      email,
      amount: toNumber(amount),
      shares: otherShares[i] ?? 0,
    })),
    shareClassId: issues && !isNew ? form.classId : null,
    newClassName: isNew ? form.className : undefined,
  }
  return roundCloseRequest(round, decisions, newMoney, form.needsApproval)
}

/** The cap table as the round leaves it when it closes with these figures; nothing while some are missing. */
export const outcomeOfClosing = (
  form: ClosingForm,
  round: FundingRound,
  capital: Omit<Capital, 'issuedOnly'>,
  { optionPoolAuthorized, today }: { optionPoolAuthorized: number; today: Day },
): CapTableAfter | undefined =>
  capTableAfterClosing(requestOf(form, proposeClosing(form, round, capital, today), round), {
    ...capital,
    rounds: [round],
    optionPoolAuthorized,
    today,
  })
