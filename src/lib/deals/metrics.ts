/*
 * Computes the figures of the dashboard and the progress of goals from deals and activities. Deals
 * are split by outcome once, and the counts, sums and lists build on those parts. Activities are
 * filtered by comparing time texts, so the bounds of a day or period are first brought into the
 * same form. Amounts go through amountOf, which lets the caller convert them. Goals find their
 * month or quarter first and then count what falls into it.
 */
import { addDays, type Day, dayOf } from '../day.ts'
import { type Month, monthsAround } from '../zone.ts'
import {
  type Activity,
  type AmountOf,
  type Deal,
  halfUp,
  isOverdue,
  percentOf,
  plainAmount,
  type Stage,
  sumOf,
} from './deal.ts'
import { closedIn, localClock, timesOf } from './figures.ts'

/**
 * Follows the returned object, so a field added or renamed there changes this type too.
 */
export type PipelineMetrics = ReturnType<typeof computePipelineMetrics>

/** Stored times are compared as texts, since there are very many of them. */
const textOf = (moment: Date): string => moment.toISOString().slice(0, 19)
/**
 * A day and time without an offset is read as local time, and textOf turns it into UTC. Two hours
 * ahead of UTC, a day starts at 22:00:00 of the day before.
 */
const startOf = (day: Day): string => textOf(new Date(`${day}T00:00`))

const byTime = (a: Activity, b: Activity) => (a.scheduledAt < b.scheduledAt ? -1 : 1)
const byClose = (a: Deal, b: Deal) => (a.expectedCloseDate < b.expectedCloseDate ? -1 : 1)

/** The first few by an order, without sorting the others. */
function firstOf<T>(items: Iterable<T>, count: number, order: (a: T, b: T) => number): T[] {
  const first: T[] = []
  for (const item of items) {
    // Once the list is full, an item that does not come before the last one is passed over.
    // Keeping two of 5, 3, 4 goes from [5] to [3, 5], then to [3, 4] as 5 is dropped.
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
  // Date counts months from 0, so the month number from the text already points to the next month,
  // and its day 0 is the last day of this one.
  return dayOf(new Date(year, month, 0, 12))
}

/** Everything that the dashboard says of a pipeline: the reader's own day, and the month that all of them share. */
export function computePipelineMetrics(
  deals: readonly Deal[],
  stages: readonly Stage[],
  activities: readonly Activity[],
  dealRotDays: number,
  amountOf: AmountOf = plainAmount,
  { now, zone } = localClock(),
) {
  const today = dayOf(now)
  const amount = (deal: Deal) => amountOf(deal) ?? 0
  const open = deals.filter(({ outcome }) => outcome === 'open')
  const won = deals.filter(({ outcome }) => outcome === 'won')
  const lost = deals.filter(({ outcome }) => outcome === 'lost')

  const [month] = monthsAround(zone, now, 0) as [Month]
  const wonThisMonth = closedIn(won, month)
  const staleCount = open.filter(
    (deal) => Math.floor((now.getTime() - timesOf(deal).created) / 86_400_000) > dealRotDays,
  ).length
  const overdueCount = open.filter((deal) => isOverdue(deal, today)).length
  const doubtful = open.filter(({ probability }) => probability < 20).length
  // A deal can count up to three times here, as stale, overdue and doubtful, so the result can
  // fall below 0 and is cut off later. Ten open deals with 4 such marks give 60. Without open
  // deals the division has no use, and the score is set to 100.
  const health = 100 - ((staleCount + overdueCount + doubtful) / open.length) * 100

  const weekEnd = endOfWeek(today)
  const monthEnd = endOfMonth(today)
  // The first day is left out and the last one counts. The week therefore starts after yesterday,
  // and the month's list after the end of the week, so that no deal is in both.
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
  // Seven days, the last of them today. Each ends where the next begins, which also fits days of
  // 23 or 25 hours when the clocks change.
  const days = Array.from({ length: 7 }, (_, i) => ({
    from: new Date(`${addDays(today, i - 6)}T00:00`).getTime(),
    to: new Date(`${addDays(today, i - 5)}T00:00`).getTime(),
  }))
  // Read once here, because the sparkline walks through all open deals for each of the seven days.
  // It shows a running total by creation time, of deals that are still open now.
  const created = open.map((deal) => [timesOf(deal).created, amount(deal)] as const)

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
      // A stage without open deals stays in the list, with a count and value of 0.
      const held = byStage.get(stage.id) ?? []
      return { ...stage, count: held.length, value: sumOf(held, amountOf) }
    }),
    sparklineData: days.map(({ to }) =>
      created.reduce((sum, [at, value]) => (at < to ? sum + value : sum), 0),
    ),
    wonSparkline: days.map((day) => sumOf(closedIn(won, day), amountOf)),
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

/** The month or quarter that a goal is about, from its first moment to that of the next. */
export function goalPeriod(
  { period }: Pick<Goal, 'period'>,
  { now, zone } = localClock(),
): Pick<Month, 'from' | 'to'> {
  // Two months on either side reach the whole quarter from any place in it. In May the list runs
  // from March to July and first is 1, so the quarter goes from April to the end of June.
  const months = monthsAround(zone, now, 2, 2)
  const current = months[2]!
  if (period !== 'quarterly') return current
  const first = 2 - ((Number(current.key.slice(5)) - 1) % 3)
  return { from: months[first]!.from, to: months[first + 2]!.to }
}

/** How far a goal is, in its month or quarter. */
export function computeGoalProgress(
  goal: Pick<Goal, 'period'> & { type: string },
  deals: readonly Deal[],
  activities: readonly Activity[],
  emailsSent = 0,
  amountOf: AmountOf = plainAmount,
  clock = localClock(),
): number {
  const period = goalPeriod(goal, clock)
  const [from, to] = [textOf(new Date(period.from)), textOf(new Date(period.to))]
  // A function, so that goals about activities or mails do not go through the deals.
  const closed = () =>
    closedIn(
      deals.filter(({ outcome }) => outcome !== 'open'),
      period,
    )
  switch (goal.type) {
    case 'revenue':
      return sumOf(
        closed().filter(({ outcome }) => outcome === 'won'),
        amountOf,
      )
    case 'deals_closed':
      return closed().length
    case 'activities_logged':
      // A deal that was dragged on is nobody's activity.
      return activities.filter(
        ({ type, completedAt: at }) => type !== 'stage_change' && at && at >= from && at < to,
      ).length
    // Passed on as given: the caller must have counted the mails of the same period.
    case 'emails_sent':
      return emailsSent
    default:
      return 0
  }
}
