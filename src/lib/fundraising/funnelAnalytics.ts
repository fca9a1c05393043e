/*
 * Gathers the numbers of the funnel page: how many investors reached each stage, how busy the days
 * and weeks were, how long each stage has been silent, and a table beside market values. The
 * activities are read once into counts per day, the newest day per investor and the first
 * commitment, and the later parts look things up there. Days are texts written year first, so
 * comparing them as text puts them in order of time.
 */
import { addDays, type Day, dayOf, daysBetween } from '#lib/day.ts'
import { mean, percentOfWhole } from '#lib/number.ts'
import { formatCompactCurrency } from './compactCurrency.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  stageIndex,
} from './records.ts'

/** How many days a stage usually takes, in the order of the stages. */
export const stageVelocityBenchmarks = [
  { stage: 'Identified', icon: '🔍', benchmarkDays: 7 },
  { stage: 'Researched', icon: '📚', benchmarkDays: 5 },
  { stage: 'Outreach Sent', icon: '📨', benchmarkDays: 7 },
  { stage: '1st Meeting', icon: '🤝', benchmarkDays: 10 },
  { stage: 'Partner Meeting', icon: '👥', benchmarkDays: 14 },
  { stage: 'Due Diligence', icon: '🔬', benchmarkDays: 21 },
  { stage: 'Term Sheet', icon: '📝', benchmarkDays: 10 },
  { stage: 'Committed', icon: '✅', benchmarkDays: 14 },
  { stage: 'Wired', icon: '🏦', benchmarkDays: 30 },
] as const

/**
 * Read as UTC on both ends, so the server's or browser's time zone can't shift the weekday. Sunday
 * is 0.
 */
const weekdayOf = (day: Day) => new Date(`${day}T00:00:00Z`).getUTCDay()
const isClosed = ({ stage }: FundraiseInvestor) => stage === 'committed' || stage === 'wired'

export interface Benchmark {
  label: string
  yourValue: string | number
  /**
   * The market values run from the weaker end to the stronger. Where less is better the numbers
   * therefore fall, as in 90, 60, 30 days to the first commitment.
   */
  marketP25: string | number
  marketMedian: string | number
  marketP75: string | number
  unit: string
  higherIsBetter: boolean
}

/**
 * Taken from the function itself, so a field added to its result reaches the type without a second
 * edit.
 */
export type FunnelAnalyticsData = ReturnType<typeof computeFunnelAnalytics>

/**
 * How far investors get, how busy the weeks were, and how the round stands beside others. Without a valuation the page gives
 * a blank in place of the usual one.
 */
export function computeFunnelAnalytics(
  investors: readonly FundraiseInvestor[],
  activities: readonly FundraiseActivity[],
  round: FundraiseRound,
  today: Day = dayOf(new Date()),
  usualValuation: number | null = 150_000_000,
) {
  const count = investors.length
  // At least 1, also for a round without a start date or one that starts today or later.
  const daysSinceStart = Math.max(1, round.startDate ? daysBetween(round.startDate, today) : 1)
  const places = investors.map(({ stage }) => stageIndex(stage))

  // Holds only days on which something happened; readers have to take a missing day as 0.
  const perDay = new Map<Day, number>()
  const newest = new Map<string, Day>()
  let firstCommitment: Day | undefined
  for (const { date, investorId, type } of activities) {
    perDay.set(date, (perDay.get(date) ?? 0) + 1)
    // The empty text sorts before any date, so an investor's first entry is taken. Comparing dates
    // means the activities may come in any order.
    if (investorId && date > (newest.get(investorId) ?? '')) newest.set(investorId, date)
    if (type === 'commitment' && (!firstCommitment || date < firstCommitment))
      firstCommitment = date
  }
  // Counts the activities of `days` days in a row, `from` included.
  const between = (from: Day, days: number) =>
    Array.from({ length: days }, (_, i) => perDay.get(addDays(from, i)) ?? 0).reduce(
      (sum, more) => sum + more,
      0,
    )
  // The Sunday that begins the current week, or today if it is one: for Wednesday 10 February 2027
  // it is the 7th.
  const sunday = addDays(today, -weekdayOf(today))
  const weeks = Array.from({ length: 12 }, (_, i) => {
    // Oldest week first: `i` = 0 lies 77 days before this week's Sunday, and `i` = 11 is the
    // current week.
    const startDate = addDays(sunday, (i - 11) * 7)
    return { startDate, count: between(startDate, 7) }
  })
  const dailyHeatmap = Array.from({ length: 90 }, (_, i) => {
    // The last of the 90 is today. `weekIdx` below numbers blocks of seven from the first of these
    // days, 0 to 12, while `dayOfWeek` follows the calendar.
    const date = addDays(today, i - 89)
    return {
      date,
      count: perDay.get(date) ?? 0,
      dayOfWeek: weekdayOf(date),
      weekIdx: Math.floor(i / 7),
    }
  })
  // Null only if the round has no valuation and the caller passed null; leaving the argument out
  // brings in the default.
  const valuation = round.preMoneyValuation ?? usualValuation
  const money = (amount: number) => formatCompactCurrency(amount, round.currency)
  // While nobody has committed, the days so far stand in, so the figure grows daily. A commitment
  // dated before the start counts as 0 days.
  const toFirst =
    firstCommitment && round.startDate
      ? Math.max(0, daysBetween(round.startDate, firstCommitment))
      : daysSinceStart
  const row = (
    label: string,
    yourValue: string | number,
    [marketP25, marketMedian, marketP75]: readonly [
      string | number,
      string | number,
      string | number,
    ],
    unit = '',
    higherIsBetter = true,
  ): Benchmark => ({ label, yourValue, marketP25, marketMedian, marketP75, unit, higherIsBetter })

  return {
    daysSinceStart,
    stageConversions: fundraiseStages.map(({ label, color }, place) => {
      // Whoever stands further on has reached the earlier stages too, so the counts never rise
      // along the funnel. Investors at places 0, 2 and 2 give 3, 2 and 2, or 100, 67 and 67
      // percent. Those who said no still count here.
      const reached = places.filter((own) => own >= place).length
      return {
        stage: label,
        color,
        count: reached,
        rate: Math.round(percentOfWhole(reached, count)),
      }
    }),
    weeks,
    maxActivity: Math.max(1, ...weeks.map((week) => week.count)),
    dailyHeatmap,
    maxDaily: Math.max(1, ...dailyHeatmap.map((day) => day.count)),
    velocityByStage: fundraiseStages.map(({ id, label, color }) => {
      // Nobody waits in a stage once they have said no.
      const own = investors.filter(({ stage, passedOn }) => stage === id && !passedOn)
      // Measures days since the newest activity, not since the investor entered the stage. No
      // activity counts as 0 and lowers the mean: silences of 4, 10 and none average to 5 after
      // rounding.
      const silences = own.map((investor) => {
        const last = newest.get(investor.id)
        return last ? Math.max(0, daysBetween(last, today)) : 0
      })
      return { stage: label, color, count: own.length, avgDays: Math.round(mean(silences)) }
    }),
    benchmarks: [
      row('Pre-Money Valuation', valuation === null ? '—' : money(valuation), [
        '$60M',
        '$100M',
        '$180M',
      ]),
      row('Round Size', money(round.targetAmount), ['$10M', '$18M', '$30M']),
      row('Investors in Pipeline', count, [15, 30, 60]),
      row(
        'Conversion to Committed',
        `${Math.round(percentOfWhole(investors.filter(isClosed).length, count))}%`,
        ['5%', '10%', '18%'],
      ),
      row('Days to First Commit', toFirst, [90, 60, 30], 'days', false),
      row(
        'Weekly Activity Rate',
        Math.round(activities.length / Math.max(1, daysSinceStart / 7)),
        [5, 12, 25],
        'activities/wk',
      ),
    ],
  }
}
