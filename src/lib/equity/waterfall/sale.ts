/**
 * A sale while SAFEs and notes are outstanding. Each gets its money back, or what the shares of its cap
 * are worth, whichever is more. One that takes shares changes how many the others get, so there is a
 * stage for each group that takes them: all of them at a high price, fewer and fewer below it.
 */
import type { Day } from '#lib/day.ts'
import { dividedBy, exact, toDecimal } from '#lib/fraction.ts'
import { sum, toNumber } from '#lib/number.ts'
import {
  afterDiscount,
  type CappedMoney,
  convertAtSale,
  isOutstanding,
  termsFor,
} from '../conversion.ts'
import { noteConversionAmount } from '../noteInterest.ts'
import type { SafeInstrument } from '../records.ts'
import { findPayoutBends } from './breakpoints.ts'
import { gatherClaims, totalAt } from './claims.ts'
import { type CurvePoint, preparePayoutCurve } from './curve.ts'
import { type HeldRecords, holderLines } from './holderLines.ts'
import { deductionsFrom, preparePayouts } from './payouts.ts'
import {
  grossUpToExit,
  type WaterfallBreakpoint,
  type WaterfallClass,
  type WaterfallExpenses,
  type WaterfallHolder,
} from './waterfall.ts'

/** How SAFEs and notes stand among the classes. */
const moneyClass = (id: string, name: string, seniority: number): WaterfallClass => ({
  id,
  name,
  classType: 'preferred',
  issuedShares: 0,
  pricePerShare: 0,
  liquidationPreference: 1,
  seniority,
  isParticipating: false,
  votesPerShare: 0,
})

const moneyClassIds = new Set(['notes', 'safes', 'discounts'])

interface Capped extends CappedMoney {
  line: WaterfallHolder
  /** What it can have back. */
  money: number
}

interface SaleRecords extends HeldRecords {
  safes: readonly SafeInstrument[]
}

interface Stage {
  /** The net proceeds from which it holds. */
  from: number
  /** Whoever holds the same at any price, and the same by their kinds. */
  holders: readonly WaterfallHolder[]
  kinds: readonly WaterfallHolder[]
  /** The SAFEs and notes with a cap. */
  money: readonly WaterfallHolder[]
  /** Who takes shares from there on, and their money below. */
  switching: readonly WaterfallHolder[]
}

/**
 * The company's classes and holders, with its SAFEs and notes among them. Notes are debts and come first,
 * SAFEs rank with the preferred shares. The highest stage stands first.
 */
export function saleStages(records: SaleRecords, classes: readonly WaterfallClass[], today: Day) {
  const { safes: convertibles, table } = records
  const holders = holderLines(records, today)
  // A class that nobody holds, such as one of a former round, lifts no SAFE above the others.
  const held = new Set(holders.map(({ shareClassId }) => shareClassId))
  const ranks = classes.filter(({ id }) => held.has(id)).map(({ seniority }) => seniority)
  const top = Math.max(0, ...ranks)
  const safes = moneyClass('safes', 'SAFEs', top)
  const notes = moneyClass('notes', 'Notes', top + 1)
  const discounts = moneyClass('discounts', 'SAFE discounts', Math.min(0, ...ranks) - 1)

  const ratios = new Map(classes.map(({ id, conversionRatio }) => [id, conversionRatio || 1]))
  const sharesBefore = sum(
    holders.map(({ shares, shareClassId }) => shares * (ratios.get(shareClassId ?? '') ?? 1)),
  )
  const fixed: WaterfallHolder[] = []
  const capped: Capped[] = []
  for (const instrument of convertibles) {
    const amount = noteConversionAmount(instrument, today)
    if (!isOutstanding(instrument) || amount <= 0) continue
    const isNote = instrument.instrument_type === 'note'
    const terms = termsFor(instrument, convertibles)
    const caps = terms.filter((term) => toNumber(term.valuation_cap) > 0)
    const line = {
      id: instrument.id,
      name: instrument.investor_name,
      type: isNote ? 'note' : 'SAFE',
      shareClassId: isNote ? notes.id : safes.id,
      shares: 1,
      investedAmount: instrument.currency ? 0 : toNumber(instrument.investment_amount),
    }
    if (caps.length > 0) {
      // A note's cap counts the whole pool, though a sale pays nothing for what nobody was granted.
      const counted = sharesBefore + (isNote ? table.reservedShares : 0)
      // Without a rate, money of another currency counts by its shares alone.
      const money = instrument.currency ? 0 : amount
      capped.push({ amount, caps, line, money, sharesBefore: counted })
      continue
    }
    if (instrument.currency) continue
    fixed.push({ ...line, issuePrice: amount, isRepaid: true })
    const discounted = isNote
      ? undefined
      : afterDiscount(Math.max(...terms.map((term) => toNumber(term.discount_percent))))
    if (discounted) {
      // It buys common shares below their value, so it comes after every preference.
      const gain = toDecimal(dividedBy(exact(amount), discounted), 2) - amount
      fixed.push({
        ...line,
        shareClassId: discounts.id,
        investedAmount: 0,
        issuePrice: gain,
        isRepaid: true,
      })
    }
  }
  const listed = new Set(
    [...fixed, ...capped.map(({ line }) => line)].map((one) => one.shareClassId),
  )
  const all = [...classes, ...[notes, safes, discounts].filter(({ id }) => listed.has(id))]

  const settled = [...holders, ...fixed]
  const kinds = kindsOf(settled)
  const stages: Stage[] = []
  let converting = capped
  for (;;) {
    const shares = convertAtSale(converting, sharesBefore) ?? []
    /** The common share's value from which each is better off with its shares. */
    const worthIt = new Map(
      converting.flatMap((each, i) => (shares[i] ? [[each, each.money / shares[i]]] : [])),
    )
    const money = capped.map((each): WaterfallHolder => {
      const issuePrice = worthIt.get(each)
      return issuePrice === undefined
        ? { ...each.line, issuePrice: each.money, isRepaid: true }
        : { ...each.line, issuePrice, shares: shares[converting.indexOf(each)]! }
    })
    const highest = Math.max(0, ...worthIt.values())
    const { claims } = gatherClaims(all, [...kinds, ...money])
    const from = highest > 0 ? totalAt(claims, highest) : 0
    if (from < (stages.at(-1)?.from ?? Infinity)) {
      const switching = converting.filter((each) => worthIt.get(each) === highest)
      stages.push({
        from,
        holders: settled,
        kinds,
        money,
        switching: switching.map(({ line }) => line),
      })
    }
    if (from === 0) return { classes: all, stages }
    converting = converting.filter((each) => worthIt.get(each)! < highest)
  }
}

/** Holders of one kind as one: enough for whatever doesn't name them. */
function kindsOf(holders: readonly WaterfallHolder[]): WaterfallHolder[] {
  const kinds = Map.groupBy(holders, (holder) =>
    [holder.shareClassId, holder.strikePrice, holder.issuePrice, holder.isRepaid].join(),
  )
  return [...kinds.values()].map((own) => ({
    ...own[0]!,
    shares: sum(own.map((one) => one.shares)),
  }))
}

/** What a sale pays at any price, its curve and the prices where it changes its course. */
export function prepareSale(
  { classes, stages }: ReturnType<typeof saleStages>,
  expenses: WaterfallExpenses,
  digits = 2,
) {
  const prepared = stages.map((stage, i) => ({
    ...stage,
    exitFrom: stage.from > 0 ? grossUpToExit(stage.from, expenses) : 0,
    exitUntil: i > 0 ? grossUpToExit(stages[i - 1]!.from, expenses) : Infinity,
    payAt: onceAsked(() =>
      preparePayouts(classes, [...stage.holders, ...stage.money], expenses, digits),
    ),
    curve: onceAsked(() => preparePayoutCurve(classes, [...stage.kinds, ...stage.money], expenses)),
  }))
  const stageAt = (exitValue: number) => {
    const { netProceeds } = deductionsFrom(Math.max(0, exitValue), expenses, digits)
    return prepared.find(({ from }) => netProceeds >= from) ?? prepared.at(-1)!
  }
  return {
    classes,
    /** As they stand when everyone takes shares. */
    holders: [...stages[0]!.holders, ...stages[0]!.money],
    payAt: (exitValue: number) => stageAt(exitValue).payAt()(exitValue),
    curve: {
      pointAt: (exitValue: number): CurvePoint => stageAt(exitValue).curve().pointAt(exitValue),
      pointsBetween: (from: number, to: number): CurvePoint[] =>
        prepared
          .filter(({ exitFrom, exitUntil }) => exitFrom <= to && exitUntil > from)
          .toReversed()
          .flatMap(({ exitFrom, exitUntil, curve }) =>
            curve().pointsBetween(Math.max(from, exitFrom), Math.min(to, exitUntil)),
          ),
    },
    breakpoints: (symbol = '$', locale = 'en-US'): WaterfallBreakpoint[] =>
      prepared.toReversed().flatMap(({ kinds, money, switching, exitFrom, exitUntil }) => {
        const lines = [...kinds, ...money]
        const bends = findPayoutBends(classes, lines, expenses, Infinity, symbol, locale).filter(
          ({ exitValue }) => exitValue >= Math.round(exitFrom) && exitValue < Math.round(exitUntil),
        )
        return [
          ...bends.filter(({ classId }) => !moneyClassIds.has(classId)),
          ...coveredMoney(bends),
          ...switchPoint(classes, switching, exitFrom),
        ].sort((a, b) => a.exitValue - b.exitValue)
      }),
  }
}

function onceAsked<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined
  return () => {
    made ??= { value: make() }
    return made.value
  }
}

/** Each SAFE has a preference of its own, and all of them are covered at once. */
const coveredMoney = (bends: readonly WaterfallBreakpoint[]): WaterfallBreakpoint[] =>
  [...moneyClassIds].flatMap((id) => {
    const bend = bends.find(
      ({ classId, event }) => classId === id && event === 'preference_exhausted',
    )
    return bend ? [{ ...bend, description: `${bend.className} can be paid back in full` }] : []
  })

function switchPoint(
  classes: readonly WaterfallClass[],
  [first, ...others]: readonly WaterfallHolder[],
  exitFrom: number,
): WaterfallBreakpoint[] {
  const shareClass = classes.find(({ id }) => id === first?.shareClassId)
  if (!first || !shareClass) return []
  const who = others.length > 0 ? `${others.length + 1} investors` : first.name
  return [
    {
      exitValue: Math.round(exitFrom),
      classId: shareClass.id,
      className: shareClass.name,
      event: 'conversion_switch',
      description: `Shares are worth more to ${who} than the money back`,
    },
  ]
}
