import { addDays, type Day, dayOf } from '../day.ts'
import {
  type Activity,
  type AmountOf,
  type Deal,
  daysFrom,
  halfUp,
  isOverdue,
  percentOf,
  plainAmount,
  type Stage,
  sumOf,
} from './deal.ts'

export type PipelineMetrics = ReturnType<typeof computePipelineMetrics>

/** Stored times are compared as texts, since there are very many of them. */
const textOf = (moment: Date): string => moment.toISOString().slice(0, 19)
const startOf = (day: Day): string => textOf(new Date(`${day}T00:00`))

const byTime = (a: Activity, b: Activity) => (a.scheduledAt < b.scheduledAt ? -1 : 1)
const byClose = (a: Deal, b: Deal) => (a.expectedCloseDate < b.expectedCloseDate ? -1 : 1)

/** The first few by an order, without sorting the others. */
function firstOf<T>(items: Iterable<T>, count: number, order: (a: T, b: T) => number): T[] {
  const first: T[] = []
  for (const item of items) {
    if (first.length === count && order(item, first[count - 1]!) >= 0) continue
    const at = first.findIndex((each) => order(item, each) < 0)
    first.splice(at < 0 ? first.length : at, 0, item)
    if (first.length > count) first.pop()
  }
  return first
}

/** The Sunday that ends the week. */
export const endOfWeek = (day: Day): Day =>
  addDays(day, (7 - new Date(`${day}T12:00`).getDay()) % 7)

const endOfMonth = (day: Day): Day => {
  const [year, month] = day.split('-').map(Number) as [number, number]
  return dayOf(new Date(year, month, 0, 12))
}

/** Everything that the dashboard says of a pipeline. */
export function computePipelineMetrics(
  deals: readonly Deal[],
  stages: readonly Stage[],
  activities: readonly Activity[],
  dealRotDays: number,
  amountOf: AmountOf = plainAmount,
  now = new Date(),
) {
  const today = dayOf(now)
  const amount = (deal: Deal) => amountOf(deal) ?? 0
  const open = deals.filter(({ outcome }) => outcome === 'open')
  const won = deals.filter(({ outcome }) => outcome === 'won')
  const lost = deals.filter(({ outcome }) => outcome === 'lost')
  const closedOn = (deal: Deal) => (deal.closedAt ? dayOf(new Date(deal.closedAt)) : '')

  const wonThisMonth = won.filter((deal) => closedOn(deal).slice(0, 7) === today.slice(0, 7))
  const staleCount = open.filter(
    (deal) => daysFrom(deal.createdAt, now.getTime()) > dealRotDays,
  ).length
  const overdueCount = open.filter((deal) => isOverdue(deal, today)).length
  const doubtful = open.filter(({ probability }) => probability < 20).length
  const health = 100 - ((staleCount + overdueCount + doubtful) / open.length) * 100

  const weekEnd = endOfWeek(today)
  const monthEnd = endOfMonth(today)
  const closing = (after: Day, until: Day) =>
    open
      .filter(({ expectedCloseDate: day }) => day !== '' && day > after && day <= until)
      .sort(byClose)

  const todayStart = startOf(today)
  const tomorrow = startOf(addDays(today, 1))
  const weekAhead = startOf(addDays(today, 7))
  const present = textOf(new Date(now.getTime() + 1000))
  const between = (from: string, to: string) =>
    activities.filter(({ scheduledAt }) => scheduledAt >= from && scheduledAt < to)

  const byStage = Map.groupBy(open, ({ stageId }) => stageId)
  const days = Array.from({ length: 7 }, (_, i) => addDays(today, i - 6))
  const created = open.map((deal) => [dayOf(new Date(deal.createdAt)), amount(deal)] as const)

  return {
    open,
    won,
    lost,
    pipelineValue: sumOf(open, amountOf),
    weightedValue: open.reduce((sum, deal) => sum + (amount(deal) * deal.probability) / 100, 0),
    wonThisMonth,
    wonThisMonthValue: sumOf(wonThisMonth, amountOf),
    winRate: percentOf(won.length, won.length + lost.length),
    staleCount,
    overdueCount,
    healthScore: open.length ? Math.max(0, halfUp(health)) : 100,
    closingThisWeek: closing(addDays(today, -1), weekEnd),
    closingThisMonth: closing(weekEnd, monthEnd),
    todaysActivities: between(todayStart, tomorrow).sort(byTime),
    // The first moment of the seventh day still counts.
    upcomingActivities: firstOf(between(tomorrow, `${weekAhead}.`), 5, byTime),
    recentFeed: firstOf(
      activities.filter(({ scheduledAt }) => scheduledAt < present),
      8,
      (a, b) => byTime(b, a),
    ),
    stageDist: stages.map((stage) => {
      const held = byStage.get(stage.id) ?? []
      return { ...stage, count: held.length, value: sumOf(held, amountOf) }
    }),
    sparklineData: days.map((day) =>
      created.reduce((sum, [from, value]) => (from <= day ? sum + value : sum), 0),
    ),
    wonSparkline: days.map((day) =>
      sumOf(
        won.filter((deal) => closedOn(deal) === day),
        amountOf,
      ),
    ),
  }
}

export interface Goal {
  id: string
  type: 'revenue' | 'deals_closed' | 'activities_logged' | 'emails_sent'
  period: string
  target: number
  /** Of a target in money: it stays what it was when the workspace begins to count in another currency. */
  currency?: string
}

/** When a goal's month or quarter began. */
export function goalStart({ period }: Pick<Goal, 'period'>, now = new Date()): Date {
  const month = now.getMonth()
  return new Date(now.getFullYear(), period === 'quarterly' ? month - (month % 3) : month, 1)
}

/** How far a goal is, in its month or quarter. */
export function computeGoalProgress(
  goal: Pick<Goal, 'period'> & { type: string },
  deals: readonly Deal[],
  activities: readonly Activity[],
  emailsSent = 0,
  amountOf: AmountOf = plainAmount,
  now = new Date(),
): number {
  const start = goalStart(goal, now)
  const from = textOf(start)
  const months = goal.period === 'quarterly' ? 3 : 1
  const to = textOf(new Date(start.getFullYear(), start.getMonth() + months, 1))
  const isIn = (at: string | null | undefined) => Boolean(at && at >= from && at < to)
  const closed = () => deals.filter((deal) => deal.outcome !== 'open' && isIn(deal.closedAt))
  switch (goal.type) {
    case 'revenue':
      return sumOf(
        closed().filter(({ outcome }) => outcome === 'won'),
        amountOf,
      )
    case 'deals_closed':
      return closed().length
    case 'activities_logged':
      return activities.filter(({ completedAt }) => isIn(completedAt)).length
    case 'emails_sent':
      return emailsSent
    default:
      return 0
  }
}
