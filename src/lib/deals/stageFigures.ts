/** How deals go through the stages of a pipeline. */

import { monthsAround } from '../zone.ts'
import { type Activity, byDeal, type Deal, halfUp, percentOf, type Stage, sumOf } from './deal.ts'
import {
  averageValue,
  type Clock,
  closedIn,
  cycleOrNow,
  dayDifference,
  daysInStage,
  isAtRiskDeal,
  isClosed,
  isCycleKnown,
  isIn,
  isLost,
  isOpen,
  isStageDated,
  isWon,
  localClock,
  meanOf,
  monthText,
  standingOf,
  timesOf,
} from './figures.ts'

/** The colours of figures by stage, where these shouldn't be mistaken for the stages' own. */
export const stagePalette = [
  '#14b8a6',
  '#0ea5e9',
  '#8b5cf6',
  '#f59e0b',
  '#ec4899',
  '#10b981',
  '#6366f1',
  '#f97316',
]
/**
 * Starts over after the last colour: the ninth stage gets the first one again.
 */
const colourAt = (place: number) => stagePalette[place % stagePalette.length]!
/**
 * `toSorted` makes a copy, so the caller's list keeps its order.
 */
const inOrder = (stages: readonly Stage[]) => stages.toSorted((a, b) => a.order - b.order)

/** The order of a deal's stage, or -1 where the stage is gone. */
function ordersOf(stages: readonly Stage[]) {
  // Built once for all the deals looked up. A stage whose order is 0 keeps it, since `??` replaces
  // only what is missing.
  const orders = new Map(stages.map(({ id, order }) => [id, order]))
  return (deal: Deal) => orders.get(standingOf(deal)) ?? -1
}

// ---------------------------------------------------------------- comparison

export interface FunnelEntry {
  name: string
  count: number
  value: number
  fill: string
  conversionFromPrev: number
  dropOff: number
}

/** How many deals reached each stage. A win went through all of them. */
export function computeConversionFunnel(
  deals: readonly Deal[],
  stages: readonly Stage[],
): FunnelEntry[] {
  const orderOf = ordersOf(stages)
  // Carried from one stage to the next, so the stages must be walked in their order.
  let previous: number | undefined
  return inOrder(stages).map(({ name, order }, place) => {
    // A deal at order 2 counts for the orders 0, 1 and 2. One whose stage is gone has -1 and
    // counts for no stage from 0 upwards, unless it was won. As each stage's deals are among those
    // of the stage before, the drop-off can't be negative: 10 and then 4 give 6.
    const reached = deals.filter((deal) => isWon(deal) || orderOf(deal) >= order)
    const before = previous
    previous = reached.length
    return {
      name,
      count: reached.length,
      value: sumOf(reached),
      fill: colourAt(place),
      conversionFromPrev: before === undefined ? 100 : percentOf(reached.length, before),
      dropOff: before === undefined ? 0 : before - reached.length,
    }
  })
}

export interface StageVelocityEntry {
  name: string
  avgDays: number
  maxDays: number
  dealCount: number
  color: string
  isBottleneck: boolean
}

/** Deals that are kept without the day on which they came into their stage say it by their history. */
function daysStood(deal: Deal, held: readonly Activity[] | undefined, now: number) {
  // The result is a bare number or an empty list, and the caller's `flatMap` takes both. A deal
  // without a known day thus drops out of the average instead of pulling it down as 0.
  if (deal.stageEnteredAt) return daysInStage(deal, now)
  // The latest move into a stage. The sort compares text, which follows time as long as the
  // moments are written in one form.
  const moved = (held ?? [])
    .flatMap(({ type, scheduledAt }) => (type === 'stage_change' ? scheduledAt : []))
    .sort()
    .at(-1)
  // With no move on record, the creation day serves as the start, but only for deals that count as
  // dated.
  if (!moved && !isStageDated(deal)) return []
  // A closed deal stops ageing at its closing, or goes on until now if that moment isn't known.
  const until = isOpen(deal) ? now : (timesOf(deal).closed ?? now)
  return Math.max(0, dayDifference(until, moved || deal.createdAt))
}

export function computeStageVelocity(
  deals: readonly Deal[],
  stages: readonly Stage[],
  activities: readonly Activity[],
  now = Date.now(),
): StageVelocityEntry[] {
  const held = byDeal(activities)
  const byStage = Map.groupBy(deals, standingOf)
  return inOrder(stages).map(({ id, name }, place) => {
    const here = byStage.get(id) ?? []
    const days = here.flatMap((deal) => daysStood(deal, held.get(deal.id), now))
    // The average is over the deals with known days, while `dealCount` has all that stand here. An
    // average of exactly 14 is not yet a bottleneck.
    const avgDays = halfUp(meanOf(days, Number))
    return {
      name,
      avgDays,
      maxDays: days.reduce((most, each) => Math.max(most, each), 0),
      dealCount: here.length,
      color: colourAt(place),
      isBottleneck: avgDays > 14,
    }
  })
}

export interface RadarEntry {
  metric: string
  value: number
  fullMark: 100
}
/**
 * Nothing is scaled here: callers must bring each value to the range from 0 to 100 beforehand.
 */
export const radarOf = (entries: Record<string, number>): RadarEntry[] =>
  Object.entries(entries).map(([metric, value]) => ({ metric, value, fullMark: 100 }))

export function computePerformanceRadar(
  deals: readonly Deal[],
  activities: readonly Activity[],
  now = Date.now(),
): RadarEntry[] {
  const held = byDeal(activities)
  const won = deals.filter(isWon)
  // Activities of deals outside the given list are not counted.
  const touched = deals.reduce((sum, { id }) => sum + (held.get(id)?.length ?? 0), 0)
  const cycle = halfUp(meanOf(won.filter(isCycleKnown), (deal) => cycleOrNow(deal, now)))
  const average = halfUp(averageValue(deals))
  const engagement = deals.length ? halfUp(touched / deals.length) : 0
  // The full mark is reached with 20 deals, an average value of 100,000, 10 activities per deal,
  // or 10 open deals. Speed falls with the cycle: 45 days give 50, and 90 or more give 0, as does
  // having no wins.
  return radarOf({
    'Win Rate': percentOf(won.length, deals.filter(isClosed).length),
    'Deal Volume': Math.min(deals.length * 5, 100),
    'Avg Value': Math.min(halfUp(average / 1000), 100),
    Engagement: Math.min(engagement * 10, 100),
    Speed: won.length ? Math.max(100 - halfUp((cycle / 90) * 100), 0) : 0,
    'Pipeline Health': Math.min(deals.filter(isOpen).length * 10, 100),
  })
}

export interface TrendMonth {
  month: string
  created: number
  won: number
  lost: number
  wonValue: number
  conversionRate: number
}

/** What began and what was closed in each of the last six months. */
export function computeSixMonthTrend(
  deals: readonly Deal[],
  { now, zone }: Clock = localClock(),
): TrendMonth[] {
  return monthsAround(zone, now, 5).map((month) => {
    const closed = closedIn(deals, month)
    const won = closed.filter(isWon)
    // Counted apart from the closed ones: a deal begun in March and won in May adds to `created`
    // in March and to `won` in May. The rate therefore compares two different groups of deals.
    const created = deals.filter((deal) => isIn(month, timesOf(deal).created)).length
    return {
      month: monthText(month.key, ''),
      created,
      won: won.length,
      lost: closed.filter(isLost).length,
      wonValue: sumOf(won),
      conversionRate: percentOf(won.length, created),
    }
  })
}

/**
 * Expects the entries of `computeStageVelocity` for the bottleneck; the other figures come from
 * the deals alone.
 */
export function computeComparisonKpis(
  deals: readonly Deal[],
  velocities: readonly StageVelocityEntry[],
  now = Date.now(),
) {
  const won = deals.filter(isWon)
  const closed = deals.filter(isClosed).length
  const open = deals.filter(isOpen)
  const avgCycleTime = halfUp(meanOf(won.filter(isCycleKnown), (deal) => cycleOrNow(deal, now)))
  // On a tie the earlier stage stays. Without any stages there is no slowest, which the result
  // shows as "N/A" with 0 days.
  const slowest = velocities.reduce<StageVelocityEntry | undefined>(
    (worst, each) => (worst && worst.avgDays >= each.avgDays ? worst : each),
    undefined,
  )
  // A share from 0 to 1, not a percentage, because it is a factor of the velocity: 10 open deals,
  // 5,000 per win, a share of 0.5 and a cycle of 25 days give 1,000 a day. A cycle of 0 gives 0
  // instead of a division by it.
  const wins = closed ? won.length / closed : 0
  return {
    winRate: percentOf(won.length, closed),
    avgCycleTime,
    velocity: avgCycleTime ? halfUp((open.length * averageValue(won) * wins) / avgCycleTime) : 0,
    totalPipeline: sumOf(open),
    bottleneck: slowest?.name ?? 'N/A',
    bottleneckDays: slowest?.avgDays ?? 0,
  }
}

// ---------------------------------------------------------------- health

export interface StageHealth {
  stageId: string
  name: string
  color: string
  dealCount: number
  totalValue: number
  avgDaysInStage: number
  staleDealCount: number
  conversionRate: number
  healthScore: number
  healthLabel: 'Excellent' | 'Good' | 'Warning' | 'Critical'
  recommendations: string[]
}

/**
 * `open`, `all` and `progress` must come from the same deals: the open ones, all of them, and all
 * but the lost. `computeStageHealths` prepares them once for all stages.
 */
export function computeStageHealth(
  stage: Stage,
  stages: readonly Stage[],
  open: readonly Deal[],
  all: readonly Deal[],
  progress: readonly Deal[],
  now: number | Date,
): StageHealth {
  const active = open.filter(({ stageId }) => stageId === stage.id)
  // Counted from the day each deal was created, so time spent in earlier stages is included.
  const age = meanOf(active, (deal) => dayDifference(now, timesOf(deal).created))
  const stale = active.filter((deal) => isAtRiskDeal(deal, now)).length
  // The deals of this stage, open or not, and the closed ones of all stages.
  const base = all.filter((deal) => deal.stageId === stage.id || isClosed(deal)).length
  const orders = new Map(stages.map(({ id, order }) => [id, order]))
  const passed = progress.filter(({ stageId }) => (orders.get(stageId) ?? -1) >= stage.order)
  // Open deals further on are in `passed` but not in `base`, so the share can go beyond 100: with
  // 4 open here, 6 open later and 2 won in the last stage, it is 12 of 6, cut to 100. With nothing
  // to measure, 50 neither raises nor lowers the score.
  const conversion = base ? Math.min(100, (passed.length / base) * 100) : 50
  // An age of 35 days, 2 stale deals, a conversion of 60 and 4 active deals make 70 - 15 - 10 + 10
  // + 5 = 60, which is "Good". The best possible is 85. Many stale deals could push the sum below
  // 0, hence the limit that follows.
  const score =
    70 -
    (age > 30 ? 15 : age > 14 ? 5 : 0) -
    5 * stale +
    (conversion > 50 ? 10 : conversion < 20 ? -10 : 0) +
    (active.length >= 1 && active.length <= 5 ? 5 : 0)
  const healthScore = Math.max(0, Math.min(100, score))
  // The advice tests age and conversion before `halfUp`, as the score does, so the two can't
  // disagree at a threshold.
  return {
    stageId: stage.id,
    name: stage.name,
    color: stage.color,
    dealCount: active.length,
    totalValue: sumOf(active),
    avgDaysInStage: halfUp(age),
    staleDealCount: stale,
    conversionRate: halfUp(conversion),
    healthScore,
    healthLabel:
      healthScore >= 80
        ? 'Excellent'
        : healthScore >= 60
          ? 'Good'
          : healthScore >= 40
            ? 'Warning'
            : 'Critical',
    recommendations: [
      ...(stale > 0 ? [`${stale} stale deal${stale > 1 ? 's' : ''} need attention`] : []),
      ...(age > 30 ? ['Deals aging too long — consider follow-up blitz'] : []),
      ...(conversion < 20 ? ['Low conversion — review qualification criteria'] : []),
      ...(active.length === 0 ? ['No active deals — pipeline gap detected'] : []),
    ],
  }
}

/** All stages in order. What was lost shows no progress. */
export function computeStageHealths(deals: readonly Deal[], stages: readonly Stage[], now: Date) {
  const open = deals.filter(isOpen)
  // Lost deals still count in the base through `deals`, so each loss lowers the conversion.
  const progress = deals.filter((deal) => !isLost(deal))
  return inOrder(stages).map((stage) =>
    computeStageHealth(stage, stages, open, deals, progress, now),
  )
}

export interface AtRiskDeal {
  id: string
  title: string
  stageId: string
  age: number
  probability: number
  value: number
  unrated?: number
  currency: string
  companyName: string
  riskScore: number
}

/** Old deals that nobody believes in: half the score is their age, up to 90 days, and half the doubt. */
export function findAtRiskDeals(deals: readonly Deal[], now: Date): AtRiskDeal[] {
  return deals
    .filter((deal) => isAtRiskDeal(deal, now))
    .map((deal) => {
      const { id, title, stageId, probability, value, unrated, currency, companyName } = deal
      const age = dayDifference(now, timesOf(deal).created)
      // 45 days at a probability of 20 give 25 + 40 = 65. Beyond 90 days only the doubt can still
      // raise it. Equal scores are ordered by value, the highest first.
      const riskScore = halfUp((Math.min(age, 90) / 90) * 50 + (100 - probability) / 2)
      const worth = { value, unrated, currency }
      return { id, title, stageId, age, probability, ...worth, companyName, riskScore }
    })
    .sort((a, b) => b.riskScore - a.riskScore || b.value - a.value)
}

// ---------------------------------------------------------------- flow

export interface StageFlowEntry {
  stageId: string
  stageName: string
  stageColor: string
  position: number
  totalEntered: number
  totalValue: number
  stillHere: number
  movedForward: number
  movedForwardValue: number
  dropped: number
  droppedValue: number
  avgDaysInStage: number
  conversionRate: number
  dropOffRate: number
  valueRetention: number
}

export function computeStageFlow(
  deals: readonly Deal[],
  stages: readonly Stage[],
  now = Date.now(),
): StageFlowEntry[] {
  const orderOf = ordersOf(stages)
  const ordered = inOrder(stages)
  // Looked up once per deal here, not again for every stage.
  const places = deals.map((deal) => ({ deal, order: orderOf(deal) }))
  return ordered.map((stage, place) => {
    const here = deals.filter((deal) => standingOf(deal) === stage.id)
    const isLast = place === ordered.length - 1
    // A win has moved forward from every stage, the last included. Others must stand in a later
    // stage, and those lost there count too, as they did get past this one.
    const forward = places
      .filter(({ deal, order }) => isWon(deal) || (!isLast && order > stage.order))
      .map(({ deal }) => deal)
    // Wins are already in `forward`; without this filter, one that stands here would be counted
    // twice in `entered`.
    const stayed = here.filter((deal) => !isWon(deal))
    // With 3 wins, 5 deals further on and 2 here, one of them lost, 10 entered, 8 moved forward
    // and 1 dropped.
    const entered = forward.length + stayed.length
    const movedForwardValue = sumOf(forward)
    const totalValue = movedForwardValue + sumOf(stayed)
    // Part of `stayed` as well, so the dropped deals are among those that entered.
    const lost = here.filter(isLost)
    return {
      stageId: stage.id,
      stageName: stage.name,
      stageColor: stage.color,
      position: stage.order,
      totalEntered: entered,
      totalValue,
      stillHere: here.filter(isOpen).length,
      movedForward: forward.length,
      movedForwardValue,
      dropped: lost.length,
      droppedValue: sumOf(lost),
      avgDaysInStage: halfUp(meanOf(here.filter(isStageDated), (deal) => daysInStage(deal, now))),
      conversionRate: percentOf(forward.length, entered),
      dropOffRate: percentOf(lost.length, entered),
      valueRetention: totalValue > 0 ? percentOf(movedForwardValue, totalValue) : 0,
    }
  })
}

// ---------------------------------------------------------------- series of the overview

export const agingBands = [
  { name: '0–14 days', most: 14, color: '#10b981' },
  { name: '15–30 days', most: 30, color: '#10b981' },
  { name: '31–60 days', most: 60, color: '#f59e0b' },
  { name: '61–90 days', most: 90, color: '#ef4444' },
  { name: 'Over 90 days', most: Number.POSITIVE_INFINITY, color: '#ef4444' },
] as const

/** Open deals by how long ago they began. */
export function computeAging(deals: readonly Deal[], now = Date.now()) {
  const ages = deals.filter(isOpen).map((deal) => dayDifference(now, timesOf(deal).created))
  return agingBands.map(({ name, most, color }, i) => {
    // Each band begins just above the end of the one before: 14 days fall in the first, 15 in the
    // second. The first has no lower end, so a deal dated ahead of now is still counted.
    const least = agingBands[i - 1]?.most ?? Number.NEGATIVE_INFINITY
    return { name, color, count: ages.filter((age) => age > least && age <= most).length }
  })
}

/** Open deals by stage, with their value. */
export const computeStageSeries = (deals: readonly Deal[], stages: readonly Stage[]) => {
  // An open deal whose stage is not in the list appears in no entry.
  const held = Map.groupBy(deals.filter(isOpen), ({ stageId }) => stageId)
  return inOrder(stages).map(({ id, name, color }) => {
    const here = held.get(id) ?? []
    return { id, name, color, count: here.length, value: sumOf(here) }
  })
}

/** A stage's average days, with the parts of a day. What was closed no longer ages. */
export const averageDaysInStages = (
  deals: readonly Deal[],
  stages: readonly Stage[],
  now = Date.now(),
) => {
  const held = Map.groupBy(deals, standingOf)
  // Keeps the order in which the stages were handed in and all their own fields, unlike the other
  // series here, which sort them.
  return stages.map((stage) => ({
    ...stage,
    days: halfUp(
      meanOf((held.get(stage.id) ?? []).filter(isStageDated), (deal) => {
        const { closed, entered } = timesOf(deal)
        // A deal that came in 36 hours ago adds 1.5 to the mean. An entry later than the end
        // counts as 0, not as negative time.
        return Math.max(0, (isOpen(deal) ? now : (closed ?? now)) - entered) / 86_400_000
      }),
    ),
  }))
}
