/*
 * Turns the state of a round into counts and rates, and those into short findings with a verdict.
 * computeRaiseRetroMetrics comes first, and buildRaiseRetroInsights takes its result plus the
 * investors by stage. Both work on their arguments alone and keep no state, though the clock is
 * read when no moment is passed in.
 */
import type { Day } from '#lib/day.ts'
import { formatCompactCurrency } from '#lib/fundraising/compactCurrency.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  type StageId,
} from '#lib/fundraising/records.ts'
import { roundTo } from '#lib/number.ts'

/** What a look back needs of a round. */
interface RaisedRound {
  investors: readonly Pick<FundraiseInvestor, 'stage'>[]
  /**
   * Each stage needs a list here, even an empty one, because the counts read its length without a
   * check.
   */
  investorsByStage: Readonly<Record<StageId, readonly unknown[]>>
  activities: readonly Pick<FundraiseActivity, 'type'>[]
  activeRound: Pick<FundraiseRound, 'startDate' | 'targetAmount'>
  totalCommitted: number
  totalWired: number
  progressPercent: number
}

export interface RaiseRetroMetrics {
  total: number
  committed: number
  wired: number
  passed: number
  active: number
  /**
   * A whole percentage: 3 committed of 14 investors gives 21. It is 0 when there are no investors.
   */
  conversionRate: number
  funnel: { stage: StageId; label: string; color: string; count: number }[]
  /**
   * The largest stage count, but at least 1, so that the bars can be divided by it even when all
   * stages are empty.
   */
  maxFunnel: number
  daysElapsed: number
  /**
   * Text with one decimal, so 24 activities in 10 days give "2.4". Less than one elapsed day is
   * counted as one, and no activities give "0".
   */
  activitiesPerDay: string
  meetingsCount: number
  emailsCount: number
  totalCommitted: number
  totalWired: number
  progressPercent: number
  target: number
}

const dayLength = 86_400_000

/**
 * The defaults apply only to arguments left out. RaiseRetrospective passes its own moment, first
 * day and letter types.
 */
export function computeRaiseRetroMetrics(
  state: RaisedRound,
  now = new Date(),
  firstDay: Day = '2025-11-01',
  letters: readonly string[] = ['note'],
): RaiseRetroMetrics {
  const { investorsByStage, activities, activeRound } = state
  const countIn = (...stages: StageId[]) =>
    stages.reduce((count, stage) => count + investorsByStage[stage].length, 0)
  const countOf = (...types: string[]) =>
    activities.filter(({ type }) => types.includes(type)).length
  const total = state.investors.length
  // Wired investors count as committed too: 3 at 'committed' and 2 at 'wired' give 5.
  const committed = countIn('committed', 'wired')
  const passed = countIn('identified', 'researched')
  const funnel = fundraiseStages.map(({ id, label, color }) => ({
    stage: id,
    label: id === 'first_meeting' ? 'First Meeting' : label,
    color,
    count: investorsByStage[id].length,
  }))
  // The || also lets firstDay step in for an empty startDate. A date without a time is parsed as
  // midnight UTC.
  const start = Date.parse(activeRound.startDate || firstDay)
  // Rounds to the nearest day rather than down: from midnight on the 1st to 18:00 UTC on the 11th
  // is 10.75 days, which gives 11. A start in the future gives a negative number.
  const daysElapsed = Math.round((now.getTime() - start) / dayLength)
  return {
    total,
    committed,
    wired: countIn('wired'),
    passed,
    active: total - committed - passed,
    conversionRate: total > 0 ? Math.round((committed / total) * 100) : 0,
    funnel,
    maxFunnel: Math.max(1, ...funnel.map(({ count }) => count)),
    daysElapsed,
    activitiesPerDay:
      activities.length > 0
        ? roundTo(activities.length / Math.max(daysElapsed, 1), 1).toFixed(1)
        : '0',
    meetingsCount: countOf('meeting'),
    emailsCount: countOf(...letters),
    totalCommitted: state.totalCommitted,
    totalWired: state.totalWired,
    progressPercent: state.progressPercent,
    target: activeRound.targetAmount,
  }
}

export interface RaiseRetroInsight {
  type: 'win' | 'improve' | 'learn'
  /**
   * Also used as the React key in the list of findings, so two findings in one result must not
   * share the same text.
   */
  text: string
}

/** What went well in a raise, and what to do otherwise the next time. */
export function buildRaiseRetroInsights(
  metrics: RaiseRetroMetrics,
  { investorsByStage }: Pick<RaisedRound, 'investorsByStage'>,
  currency = 'USD',
): RaiseRetroInsight[] {
  const { conversionRate, progressPercent, meetingsCount, wired, totalWired } = metrics
  const late = investorsByStage.due_diligence.length + investorsByStage.term_sheet.length
  // Rounded for the sentences only. The threshold below compares the exact value, so 50.4 is a win
  // although its text says 50%.
  const raised = Math.round(progressPercent)
  // The order here is the order on screen. All thresholds are strict: a rate of 20, 10 meetings or
  // 2 late investors still fall on the lower side. The finding about wired money becomes false
  // when nobody has wired, so the result has five or six entries.
  const insights: (RaiseRetroInsight | false)[] = [
    conversionRate > 20
      ? {
          type: 'win',
          text: `${conversionRate}% conversion rate is above the 15-20% Series A benchmark`,
        }
      : {
          type: 'improve',
          text: `${conversionRate}% conversion rate is below the 15-20% benchmark — consider qualifying investors better upfront`,
        },
    progressPercent > 50
      ? { type: 'win', text: `${raised}% of target raised — strong momentum toward close` }
      : {
          type: 'learn',
          text: `${raised}% of target raised — consider whether round size needs adjustment`,
        },
    meetingsCount > 10
      ? { type: 'win', text: `${meetingsCount} meetings conducted — strong outreach cadence` }
      : {
          type: 'improve',
          text: `Only ${meetingsCount} meetings — increase meeting volume for better pipeline`,
        },
    {
      type: 'learn',
      text: `Average ${metrics.activitiesPerDay} activities/day across ${metrics.daysElapsed} days of fundraising`,
    },
    wired > 0 && {
      type: 'win',
      text: `${millionsOf(totalWired, currency)} already wired — real capital in the bank`,
    },
    late > 2
      ? { type: 'win', text: `${late} investors in late-stage pipeline (DD + Term Sheet)` }
      : {
          type: 'improve',
          text: `Only ${late} investors in late-stage — need more conversion from earlier stages`,
        },
  ]
  // Takes out the false left by the finding about wired money, so callers get nothing but
  // findings.
  return insights.filter((insight) => insight !== false)
}

/** "$0.4M": always in millions, with the sign of the currency. */
const millionsOf = (amount: number, currency: string) =>
  formatCompactCurrency(1e6, currency).replace('1.0', roundTo(amount / 1e6, 1).toFixed(1))
