/** The rules that all figures of the CRM share. Deals come in one currency (`inOneCurrency`). */
import { monthNames } from '../day.ts'
import { rememberLast } from '../rememberLast.ts'
import { type Month, monthsAround } from '../zone.ts'
import { type Activity, type AmountOf, type Deal, halfUp, percentOf, sumOf } from './deal.ts'

/** When something is counted, and whose days count. */
export interface Clock {
  now: Date
  zone: string
}

export const localClock = (): Clock => ({
  now: new Date(),
  zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
})

const day = 86_400_000

/** Whole days from the earlier to the later moment; a part of a day doesn't count. */
export const dayDifference = (later: string | number | Date, earlier: string | number | Date) =>
  Math.trunc((momentOf(later) - momentOf(earlier)) / day) || 0
const momentOf = (moment: string | number | Date) =>
  typeof moment === 'number' ? moment : new Date(moment).getTime()

interface DealTimes {
  created: number
  closed: number | undefined
  /** When it came into the stage where it stands, or stood when it was closed. */
  entered: number
}

const known = new WeakMap<Deal, DealTimes>()

/** Read once, since ten thousand deals are asked again and again. */
export function timesOf(deal: Deal): DealTimes {
  let times = known.get(deal)
  if (!times) {
    const created = Date.parse(deal.createdAt)
    const closed = deal.closedAt ? Date.parse(deal.closedAt) : undefined
    const entered = deal.stageEnteredAt ? Date.parse(deal.stageEnteredAt) : created
    times = { created, closed, entered }
    known.set(deal, times)
  }
  return times
}

/** The same deals with their values in the currency of the sums. One without a rate counts nothing. */
export const inOneCurrency = rememberLast(
  (deals: readonly Deal[], amountOf: AmountOf): readonly Deal[] =>
    deals.map((deal) => {
      const value = amountOf(deal)
      if (value === undefined) return { ...deal, value: 0, unrated: deal.value }
      return value === deal.value ? deal : { ...deal, value }
    }),
)

/** What deals are worth on average. Those without a rate are left out, or they would halve it unseen. */
export const averageValue = (deals: readonly Deal[]): number =>
  meanOf(
    deals.filter(({ unrated }) => unrated === undefined),
    ({ value }) => value,
  )

export type WriteMoney = (value: number, currency?: string) => string

/** A counted deal's value: in the currency of the sums or, without a rate, in its own. */
export const writeValue = (
  money: WriteMoney,
  { value, unrated, currency }: Pick<Deal, 'value' | 'unrated' | 'currency'>,
): string => (unrated === undefined ? money(value) : money(unrated, currency))

/** Where a deal stands, or stood when it was closed: a win moves it to the last stage. */
export const standingOf = ({ outcome, closedStageId, stageId }: Deal): string =>
  outcome === 'open' ? stageId : (closedStageId ?? stageId)

/** What nobody knows stays out of averages. */
export const isStageDated = ({ stageEnteredAt, isImported }: Deal): boolean =>
  stageEnteredAt !== undefined || !isImported

/** How long a deal has been in its stage, without the time after it was closed. */
export function daysInStage(deal: Deal, now: number): number {
  const { closed, entered } = timesOf(deal)
  return Math.max(0, dayDifference(deal.outcome === 'open' ? now : (closed ?? now), entered))
}

export const isWon = ({ outcome }: Deal) => outcome === 'won'
export const isLost = ({ outcome }: Deal) => outcome === 'lost'
export const isOpen = ({ outcome }: Deal) => outcome === 'open'
export const isClosed = ({ outcome }: Deal) => outcome !== 'open'

/** Of a file that doesn't say when its deals began, they seem to have been closed on their first day. */
export function isCycleKnown(deal: Deal): boolean {
  const { created, closed } = timesOf(deal)
  return !deal.isImported || created !== closed
}

/** Days from a deal's first to its last; 0 where nobody knows when it was closed. */
export function cycleOrZero(deal: Deal): number {
  const { created, closed } = timesOf(deal)
  return closed === undefined ? 0 : Math.max(0, dayDifference(closed, created))
}

/** The same, but its age where nobody knows when it was closed. */
export function cycleOrNow(deal: Deal, now: number): number {
  const { created, closed } = timesOf(deal)
  return Math.max(0, dayDifference(closed ?? now, created))
}

export const weightedOf = ({ value, probability }: Deal): number => (value * probability) / 100
export const weightedSum = (deals: readonly Deal[]) =>
  deals.reduce((sum, deal) => sum + weightedOf(deal), 0)

export const meanOf = <T>(items: readonly T[], figureOf: (item: T) => number): number =>
  items.length ? items.reduce((sum, item) => sum + figureOf(item), 0) / items.length : 0

/** An open deal that grows old while nobody believes in it. */
export const isAtRiskDeal = (deal: Deal, now: number | Date): boolean =>
  isOpen(deal) && deal.probability < 40 && dayDifference(now, timesOf(deal).created) > 30

/**
 * Deals as they stood at a moment: there already, and open where they were closed later. How likely one was that came
 * closed from elsewhere, nobody knows.
 */
export const standingAt = (deals: readonly Deal[], moment: number): readonly Deal[] =>
  deals.flatMap((deal): Deal | never[] => {
    const { created, closed } = timesOf(deal)
    if (created > moment) return []
    if (isOpen(deal) || closed === undefined || closed <= moment) return deal
    return { ...deal, outcome: 'open', probability: deal.closedProbability ?? 50 }
  })

export const isIn = (month: Pick<Month, 'from' | 'to'>, at: number | undefined): boolean =>
  at !== undefined && at >= month.from && at < month.to
export const closedIn = (deals: readonly Deal[], month: Pick<Month, 'from' | 'to'>) =>
  deals.filter((deal) => isIn(month, timesOf(deal).closed))
/** A closing day is a calendar day, the same for everybody. */
export const expectedIn = (deals: readonly Deal[], { key }: Month) =>
  deals.filter(({ expectedCloseDate }) => expectedCloseDate.startsWith(key))

/** "Mar", "Mar 25" or "Mar 2025". */
export function monthText(key: string, year: '' | 'yy' | 'yyyy' = 'yyyy'): string {
  const [of = '', number = ''] = key.split('-')
  const name = monthNames[Number(number) - 1]!.slice(0, 3)
  return year ? `${name} ${year === 'yy' ? of.slice(2) : of}` : name
}

// ---------------------------------------------------------------- figures of a list of deals

export interface PipelineFigures {
  totalDeals: number
  openCount: number
  wonCount: number
  lostCount: number
  winRate: number
  totalPipeline: number
  weightedPipeline: number
  wonRevenue: number
  lostRevenue: number
  avgDealSize: number
  avgCycleDays: number
  velocity: number
}

export function computePipelineFigures(deals: readonly Deal[]): PipelineFigures {
  const [open, won, lost] = [deals.filter(isOpen), deals.filter(isWon), deals.filter(isLost)]
  const winRate = percentOf(won.length, won.length + lost.length)
  const avgDealSize = halfUp(averageValue(deals))
  const avgCycleDays = halfUp(meanOf(won.filter(isCycleKnown), cycleOrZero))
  return {
    totalDeals: deals.length,
    openCount: open.length,
    wonCount: won.length,
    lostCount: lost.length,
    winRate,
    totalPipeline: sumOf(open),
    weightedPipeline: weightedSum(open),
    wonRevenue: sumOf(won),
    lostRevenue: sumOf(lost),
    avgDealSize,
    avgCycleDays,
    velocity: avgCycleDays ? halfUp((open.length * avgDealSize * winRate) / 100 / avgCycleDays) : 0,
  }
}

export interface AnalyticsSummary {
  openCount: number
  wonCount: number
  lostCount: number
  totalPipeline: number
  weightedPipeline: number
  wonValue: number
  winRate: number
  avgWonSize: number
  avgSalesCycleDays: number
  salesVelocity: number
}

/** Money that a pipeline brings in a day. */
export const computeSalesVelocity = (
  openCount: number,
  avgWonSize: number,
  winRate: number,
  avgSalesCycleDays: number,
): number => (avgSalesCycleDays ? (openCount * avgWonSize * winRate) / 100 / avgSalesCycleDays : 0)

export function computeAnalyticsSummary(deals: readonly Deal[]): AnalyticsSummary {
  const figures = computePipelineFigures(deals)
  const { openCount, wonCount, lostCount, winRate, wonRevenue, avgCycleDays } = figures
  const avgWonSize = averageValue(deals.filter(isWon))
  return {
    openCount,
    wonCount,
    lostCount,
    totalPipeline: figures.totalPipeline,
    weightedPipeline: figures.weightedPipeline,
    wonValue: wonRevenue,
    winRate,
    avgWonSize,
    avgSalesCycleDays: avgCycleDays,
    salesVelocity: computeSalesVelocity(openCount, avgWonSize, winRate, avgCycleDays),
  }
}

export interface MonthlySeriesRow {
  month: string
  monthLabel: string
  created: number
  createdValue: number
  won: number
  lost: number
  open: number
  wonValue: number
  winRate: number
  avgDaysToClose: number
  avgValue: number
}

/** What became of the deals that began in each of the last eight months. */
export function computeMonthlySeries(
  deals: readonly Deal[],
  { now, zone }: Clock = localClock(),
): MonthlySeriesRow[] {
  return monthsAround(zone, now, 7).map((month): MonthlySeriesRow => {
    const created = deals.filter((deal) => isIn(month, timesOf(deal).created))
    const won = created.filter(isWon)
    const lost = created.filter(isLost)
    const createdValue = sumOf(created)
    return {
      month: month.key,
      monthLabel: monthText(month.key, 'yy'),
      created: created.length,
      createdValue,
      won: won.length,
      lost: lost.length,
      open: created.length - won.length - lost.length,
      wonValue: sumOf(won),
      winRate: percentOf(won.length, won.length + lost.length),
      avgDaysToClose: halfUp(
        meanOf(won.filter(isCycleKnown), (deal) => cycleOrNow(deal, now.getTime())),
      ),
      avgValue: halfUp(averageValue(created)),
    }
  })
}

// ---------------------------------------------------------------- periods

export const periods = [
  { value: 'all', label: 'All Time' },
  { value: '30d', label: 'Last 30 Days' },
  { value: '90d', label: 'Last 90 Days' },
  { value: '6m', label: 'Last 6 Months' },
  { value: '12m', label: 'Last 12 Months' },
] as const
export type Period = (typeof periods)[number]['value']

/** A deal belongs to a period in which it was open: what was closed before it is over. */
export function filterDealsByPeriod(
  deals: readonly Deal[],
  period: Period,
  now = new Date(),
): readonly Deal[] {
  if (period === 'all') return deals
  const start = new Date(now)
  if (period.endsWith('m')) start.setMonth(start.getMonth() - Number.parseInt(period, 10))
  else start.setDate(start.getDate() - Number.parseInt(period, 10))
  const from = start.getTime()
  return deals.filter((deal) => isOpen(deal) || (timesOf(deal).closed ?? 0) >= from)
}

// ---------------------------------------------------------------- a month at a glance

export function computeMonthSnapshot(
  deals: readonly Deal[],
  activities: readonly Activity[],
  reference: Date,
  zone = localClock().zone,
) {
  const { avgCycleDays: avgCycle, ...figures } = computePipelineFigures(deals)
  const [month] = monthsAround(zone, reference, 0) as [Month]
  const won = closedIn(deals, month).filter(isWon)
  const then = standingAt(deals, reference.getTime())
  const atRisk = then.filter((deal) => isAtRiskDeal(deal, reference))
  const byPriority: Record<string, number> = { urgent: 0, high: 0, medium: 0, low: 0 }
  for (const { priority } of then.filter(isOpen)) {
    byPriority[priority] = (byPriority[priority] ?? 0) + 1
  }
  return {
    ...figures,
    avgCycle,
    monthWonRevenue: sumOf(won),
    monthWonCount: won.length,
    monthCreatedCount: deals.filter((deal) => isIn(month, timesOf(deal).created)).length,
    atRiskCount: atRisk.length,
    atRiskValue: sumOf(atRisk),
    byPriority,
    completedActivities: activities.filter(({ completedAt }) => completedAt).length,
    totalActivities: activities.length,
  }
}
export type MonthSnapshot = ReturnType<typeof computeMonthSnapshot>
