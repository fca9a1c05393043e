import { dealLabels } from './board.ts'
import { type Deal, halfUp, percentOf, type Stage, sumOf } from './deal.ts'
import {
  averageValue,
  cycleOrZero,
  isClosed,
  isCycleKnown,
  isWon,
  meanOf,
  standingOf,
} from './figures.ts'

export interface ReasonEntry {
  reason: string
  count: number
  totalValue: number
  pct: number
}

/** The recorded reasons; deals without one take no part. */
export function computeReasonBreakdown(
  deals: readonly Deal[],
  outcome: 'won' | 'lost',
): ReasonEntry[] {
  const kept = deals.filter((deal) => deal.outcome === outcome && deal.outcomeReason)
  return [...Map.groupBy(kept, ({ outcomeReason = '' }) => outcomeReason)]
    .map(([reason, held]) => ({
      reason,
      count: held.length,
      totalValue: sumOf(held),
      pct: percentOf(held.length, kept.length),
    }))
    .sort((a, b) => b.count - a.count)
}

export interface SegmentEntry {
  segment: string
  won: number
  lost: number
  total: number
  winRate: number
  avgValue: number
  avgDays: number
  color?: string
}

const segmentOf = (segment: string, deals: readonly Deal[], avgDays: number): SegmentEntry => {
  const won = deals.filter(isWon).length
  return {
    segment,
    won,
    lost: deals.length - won,
    total: deals.length,
    winRate: percentOf(won, deals.length),
    avgValue: halfUp(averageValue(deals)),
    avgDays,
  }
}

const bySize = (a: SegmentEntry, b: SegmentEntry) => b.total - a.total

export function computeSegmentWinLoss(
  deals: readonly Deal[],
  keyOf: (deal: Deal) => string,
  colorOf?: (key: string) => string | undefined,
): SegmentEntry[] {
  return [...Map.groupBy(deals.filter(isClosed), keyOf)]
    .map(([key, held]) => ({
      ...segmentOf(key, held, halfUp(meanOf(held.filter(isCycleKnown), cycleOrZero))),
      ...(colorOf && { color: colorOf(key) }),
    }))
    .sort(bySize)
}

/** By the stage from which deals were closed. */
export function computeStageWinLoss(deals: readonly Deal[], stages: readonly Stage[]) {
  const byId = new Map(stages.map((stage) => [stage.id, stage]))
  return computeSegmentWinLoss(
    deals,
    (deal) => byId.get(standingOf(deal))?.name ?? 'Unknown',
    (name) => stages.find((stage) => stage.name === name)?.color,
  )
}

const nameOfLabel = (label: string) => dealLabels.find(({ key }) => key === label)?.label ?? label

/** A deal counts under each of its labels. */
export function computeLabelWinLoss(closed: readonly Deal[]): SegmentEntry[] {
  const held = new Map<string, Deal[]>()
  for (const deal of closed) {
    for (const label of deal.labels.length ? new Set(deal.labels) : ['(none)']) {
      const deals = held.get(label)
      if (deals) deals.push(deal)
      else held.set(label, [deal])
    }
  }
  return [...held]
    .map(([label, deals]) => {
      const dated = deals.filter((deal) => deal.closedAt && isCycleKnown(deal))
      return segmentOf(nameOfLabel(label), deals, halfUp(meanOf(dated, cycleOrZero)))
    })
    .sort(bySize)
}

export function computeWinLossStats(won: readonly Deal[], lost: readonly Deal[]) {
  const daysOf = (deals: readonly Deal[]) =>
    halfUp(
      meanOf(
        deals.filter((deal) => deal.closedAt && isCycleKnown(deal)),
        cycleOrZero,
      ),
    )
  return {
    overallWinRate: percentOf(won.length, won.length + lost.length),
    avgWonValue: halfUp(averageValue(won)),
    avgLostValue: halfUp(averageValue(lost)),
    avgWonDays: daysOf(won),
    avgLostDays: daysOf(lost),
    wonCount: won.length,
    lostCount: lost.length,
  }
}

/** "Won deals average 40% more than lost deals"; nothing while one side has no value. */
export function compareSizes(avgWon: number, avgLost: number): string | undefined {
  if (avgWon <= 0 || avgLost <= 0) return undefined
  const difference =
    avgWon > avgLost
      ? `${halfUp(((avgWon - avgLost) / avgLost) * 100)}% more`
      : `${halfUp(((avgLost - avgWon) / avgWon) * 100)}% less`
  return `Won deals average ${difference} than lost deals`
}
