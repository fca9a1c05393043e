/*
 * Grades the raise by area: pipeline, contact, momentum, money and, when the round has both dates,
 * time. The figures are gathered first from the fundraise state and from the cadence, health and
 * weekly momentum computations. Each area then states a raw score with its metrics, explanation
 * and advice, and `graded` turns that score into a grade and a status at the end. Raw scores may
 * therefore leave the range from 0 to 100 until that last step.
 */
import {
  CalendarClock,
  Filter,
  HandCoins,
  HeartHandshake,
  type LucideIcon,
  Zap,
} from 'lucide-react'
import { daysBetween } from '#lib/day.ts'
import { clamp, mean, percentOfWhole } from '#lib/number.ts'
import { looksOf } from '../../parts/looks.ts'
import type { FundraiseState } from '../../records/fundraise.ts'
import { computeCadenceStatus } from '../followUps/computeCadenceStatus.ts'
import { computeRelationshipHealth } from './computeRelationshipHealth.ts'
import { computeWeeklyMomentum } from './computeWeeklyMomentum.ts'

export interface HealthScoreCategory {
  id: string
  label: string
  icon: LucideIcon
  status: HealthStatus
  grade: string
  /** From 0 to 100. */
  score: number
  /**
   * `trend` is left undefined when the value did not change or has nothing to be compared with.
   */
  metrics: { label: string; value: string | number; trend?: 'up' | 'down' }[]
  details: string
  /**
   * Empty when the area gives no cause for advice.
   */
  recommendations: string[]
}

export const healthStatuses = looksOf({
  excellent: { label: 'Excellent', hue: 'emerald' },
  good: { label: 'Good', hue: 'blue' },
  attention: { label: 'Needs attention', hue: 'amber' },
  critical: { label: 'Critical', hue: 'red' },
})
type HealthStatus = keyof typeof healthStatuses

/**
 * Must stay sorted from high to low, since the first band whose start is reached wins. B and C
 * share the status `good`.
 */
const bands: readonly (readonly [from: number, grade: string, status: HealthStatus])[] = [
  [90, 'A', 'excellent'],
  [75, 'B', 'good'],
  [60, 'C', 'good'],
  [40, 'D', 'attention'],
  [0, 'F', 'critical'],
]

/**
 * What an area states itself; grade and status are left to `graded`, so they cannot disagree with
 * the score.
 */
type Area = Omit<HealthScoreCategory, 'status' | 'grade'>

function graded(area: Area): HealthScoreCategory {
  // Rounding comes before the band is chosen, so 89.5 is shown as 90 and graded A. The grade thus
  // fits the number on screen.
  const score = Math.round(clamp(area.score, 0, 100))
  // The last band starts at 0, which a clamped score reaches.
  const [, grade, status] = bands.find(([from]) => score >= from) ?? bands.at(-1)!
  return { ...area, score, grade, status }
}

/**
 * Only the parts of the state that are read here, so a caller can pass less than the whole of it.
 */
type Raise = Pick<
  FundraiseState,
  | 'openInvestors'
  | 'investorsByStage'
  | 'activeRound'
  | 'progressPercent'
  | 'totalCommitted'
  | 'totalWired'
  | 'today'
  | 'now'
>

/** How the raise is doing, area by area. Each score follows from what `details` says. */
export function healthAreas(state: Raise): HealthScoreCategory[] {
  const { openInvestors: investors, investorsByStage: stages, activeRound, now, today } = state
  // Late means from the partner meeting up to the term sheet; committed and wired investors are
  // not counted in it.
  const late =
    stages.partner_meeting.length + stages.due_diligence.length + stages.term_sheet.length
  const early = stages.identified.length + stages.researched.length
  const cadences = investors.map((investor) => computeCadenceStatus(investor, now))
  // This alone lowers the contact score. `atRisk` and the average health appear only as metrics
  // beside it.
  const overdue = cadences.filter(({ urgency }) => urgency === 'overdue').length
  const health = investors.map((investor) => computeRelationshipHealth(investor, now))
  const atRisk = health.filter(({ trend }) => trend === 'critical').length
  // Of six weeks, oldest first, the last two are last week and this week. Wired and new investors
  // are left out of the sums, as they are in the week bars of MomentumTracker.
  const [before, current] = computeWeeklyMomentum(investors, now)
    .slice(-2)
    .map((week) => week.meetings + week.outreach + week.advanced + week.committed)
  const { startDate, targetCloseDate } = activeRound
  // Share of the round's time that has passed, held between 0 and 100 even before the start or
  // after the close. Undefined when a date is missing, which also drops the time area.
  const timePercent =
    startDate && targetCloseDate
      ? clamp(
          percentOfWhole(daysBetween(startDate, today), daysBetween(startDate, targetCloseDate)),
          0,
          100,
        )
      : undefined
  // The defaults stand in for a missing week. The `now` here is a count and hides the outer `now`,
  // which is a time.
  const trendOf = (now = 0, then = 0) => (now > then ? 'up' : now < then ? 'down' : undefined)
  // Worked scores: 12 investors with 2 in late talks give 24 + 20 = 44, a D. Three moves last week
  // and five this week give 50 + 20 + 25 = 95, an A; two quiet weeks give 50. With 30% committed
  // and 50% of the time gone, money is 30 of 50, so 60, and time is 100 - 20 = 80. Money falls
  // back to the plain progress when no time has passed, as there is nothing to divide by.
  const areas: (Area | false)[] = [
    {
      id: 'pipeline',
      label: 'Pipeline',
      icon: Filter,
      score: Math.min(60, investors.length * 2) + Math.min(40, late * 10),
      metrics: [
        { label: 'Investors', value: investors.length },
        { label: 'Early', value: early },
        { label: 'In late talks', value: late },
      ],
      details: 'Thirty investors and four in late talks give the full score.',
      recommendations: [
        ...(investors.length < 30 ? ['Add more investors: most say no.'] : []),
        ...(late < 4 ? ['Move those whom you have met on to their partners.'] : []),
      ],
    },
    {
      id: 'contact',
      label: 'Staying in touch',
      icon: HeartHandshake,
      score: percentOfWhole(investors.length - overdue, investors.length),
      metrics: [
        { label: 'Overdue', value: overdue },
        { label: 'At risk', value: atRisk },
        { label: 'Health', value: Math.round(mean(health.map((one) => one.overallScore))) },
      ],
      details:
        'The part of your investors whose stage still bears the silence since the last contact.',
      recommendations: overdue > 0 ? [`Write to the ${overdue} who have waited too long.`] : [],
    },
    {
      id: 'momentum',
      label: 'Momentum',
      icon: Zap,
      score: 50 + 10 * ((current ?? 0) - (before ?? 0)) + Math.min(30, (current ?? 0) * 5),
      metrics: [
        { label: 'This week', value: current ?? 0, trend: trendOf(current, before) },
        { label: 'Last week', value: before ?? 0 },
      ],
      details: 'What moved this week, against the week before.',
      recommendations:
        (current ?? 0) < (before ?? 0) ? ['Bundle meetings: investors move when others do.'] : [],
    },
    {
      id: 'money',
      label: 'Money',
      icon: HandCoins,
      score: timePercent
        ? percentOfWhole(state.progressPercent, timePercent)
        : state.progressPercent,
      metrics: [
        { label: 'Committed', value: `${Math.round(state.progressPercent)}%` },
        {
          label: 'Wired of it',
          value: `${Math.round(percentOfWhole(state.totalWired, state.totalCommitted))}%`,
        },
      ],
      details: timePercent
        ? `${Math.round(state.progressPercent)}% is committed, and ${Math.round(timePercent)}% of the time until the close has passed.`
        : 'What is committed of the target. With a closing day it is set against the time.',
      recommendations:
        state.totalWired < state.totalCommitted
          ? ['Send the wire instructions to whoever signed.']
          : [],
    },
    timePercent !== undefined && {
      id: 'time',
      label: 'Time',
      icon: CalendarClock,
      score: 100 - Math.max(0, timePercent - state.progressPercent),
      metrics: [
        { label: 'Passed', value: `${Math.round(timePercent)}%` },
        { label: 'Days left', value: Math.max(0, daysBetween(today, targetCloseDate!)) },
      ],
      details: 'How far the money is behind the time.',
      recommendations:
        timePercent > state.progressPercent
          ? ['Give the lead a day on which others will sign.']
          : [],
    },
  ]
  // The time area is `false` without both dates and has to go before grading.
  return areas.filter((area) => area !== false).map(graded)
}
