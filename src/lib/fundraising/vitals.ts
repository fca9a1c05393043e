import { clamp, percentOfWhole, sum } from '#lib/number.ts'
import { formatCompactCurrency } from './compactCurrency.ts'
import {
  type FundraiseActivity,
  type FundraiseInvestor,
  type FundraiseRound,
  fundraiseStages,
  stageIndex,
  stageLabel,
} from './records.ts'

const oneDay = 86_400_000
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']

/** Whole days; the part of a day that has begun doesn't count. */
const daysSince = (day: string, now: Date) => Math.floor((now.getTime() - Date.parse(day)) / oneDay)
const daysUntil = (day: string, now: Date) => Math.floor((Date.parse(day) - now.getTime()) / oneDay)

/** Stands for somebody who was never contacted. */
export const neverContacted = 999

export interface Engagement {
  investor: FundraiseInvestor
  daysSince: number
  activityCount: number
  /** From 0 to 100. */
  heat: number
}

export type RoundVitals = ReturnType<typeof computeRoundVitals>

/** The round's vital signs. */
export function computeRoundVitals(
  round: FundraiseRound,
  investors: readonly FundraiseInvestor[],
  activities: readonly FundraiseActivity[],
  now = new Date(),
) {
  const { committedAmount: committed, raisedAmount: wired, targetAmount: target } = round
  const { startDate, targetCloseDate } = round
  const places = investors.map(({ stage }) => stageIndex(stage))
  const shareFrom = (stage: number) =>
    Math.round(percentOfWhole(places.filter((place) => place >= stage).length, investors.length))
  const daysElapsed = startDate ? daysSince(startDate, now) : 0

  const counts = new Map<string, number>()
  const perDay = new Map<string, number>()
  for (const { investorId, date } of activities) {
    if (investorId) counts.set(investorId, (counts.get(investorId) ?? 0) + 1)
    perDay.set(date, (perDay.get(date) ?? 0) + 1)
  }
  const engagementData = investors
    .map((investor): Engagement => {
      const activityCount = counts.get(investor.id) ?? 0
      const silence = investor.lastContactDate
        ? daysSince(investor.lastContactDate, now)
        : neverContacted
      const heat = clamp(100 - 8 * silence + 5 * activityCount, 0, 100)
      return { investor, daysSince: silence, activityCount, heat }
    })
    .sort((a, b) => b.heat - a.heat)

  return {
    committed,
    wired,
    target,
    remaining: target - committed,
    progressPct: Math.min(100, percentOfWhole(committed, target)),
    wiredPct: Math.min(100, percentOfWhole(wired, target)),
    daysElapsed,
    daysRemaining: targetCloseDate ? Math.max(0, daysUntil(targetCloseDate, now)) : undefined,
    totalDays:
      targetCloseDate && startDate ? daysUntil(targetCloseDate, new Date(startDate)) : undefined,
    avgStageIdx: sum(places) / (investors.length || 1),
    conversionToMeeting: shareFrom(3),
    conversionToTermSheet: shareFrom(6),
    recentActivities: activities.filter(
      ({ date }) => Date.parse(date) >= now.getTime() - 7 * oneDay,
    ),
    hotInvestors: investors.filter(
      ({ warmth, stage }) => warmth === 'hot' && stage !== 'committed' && stage !== 'wired',
    ),
    stageCounts: fundraiseStages.map((stage) => {
      const own = investors.filter((investor) => investor.stage === stage.id)
      const value = sum(own.map((one) => one.committedAmount || one.checkSizeMin || 0))
      return { ...stage, count: own.length, value }
    }),
    weekDays: [6, 5, 4, 3, 2, 1, 0].map((ago) => {
      const moment = new Date(now.getTime() - ago * oneDay)
      const date = moment.toISOString().slice(0, 10)
      return { label: weekdays[moment.getUTCDay()]!, date, count: perDay.get(date) ?? 0 }
    }),
    engagementData,
    totalInvestors: investors.length,
    burnRate: daysElapsed > 0 ? committed / daysElapsed : 0,
  }
}

export interface RoundAlert {
  tone: 'critical' | 'warning' | 'info'
  text: string
  detail: string
  investorId?: string
}

/** What needs somebody now, the most pressing kinds first; eight at most. */
export function roundAlerts(
  { remaining, daysRemaining }: Pick<RoundVitals, 'remaining' | 'daysRemaining'>,
  investors: readonly FundraiseInvestor[],
  now = new Date(),
  currency = 'USD',
): RoundAlert[] {
  const alerts: RoundAlert[] = []
  for (const { id, name, firm, stage, nextFollowUpDate } of investors) {
    if (!nextFollowUpDate || stage === 'wired' || Date.parse(nextFollowUpDate) >= now.getTime()) {
      continue
    }
    const detail = [firm, stageLabel(stage)].filter(Boolean).join(' — ')
    alerts.push({ tone: 'critical', text: `Follow up with ${name}`, detail, investorId: id })
  }
  for (const { id, name, firm, stage, warmth, lastContactDate } of investors) {
    const silence = lastContactDate ? daysSince(lastContactDate, now) : 0
    if (warmth !== 'hot' || silence <= 5 || stage === 'wired' || stage === 'committed') continue
    const detail = [firm, 're-engage immediately'].filter(Boolean).join(' — ')
    const text = `${name} going cold (${silence}d)`
    alerts.push({ tone: 'warning', text, detail, investorId: id })
  }
  if (remaining > 0 && daysRemaining !== undefined && daysRemaining < 45) {
    alerts.push({
      tone: daysRemaining < 20 ? 'critical' : 'warning',
      text: `${formatCompactCurrency(remaining, currency)} still needed`,
      detail: `${daysRemaining} days to target close`,
    })
  }
  if (!investors.some(({ stage }) => ['term_sheet', 'committed', 'wired'].includes(stage))) {
    alerts.push({
      tone: 'warning',
      text: 'No term sheets received yet',
      detail: 'Accelerate conversations to term sheet stage',
    })
  }
  if (alerts.length > 0) return alerts.slice(0, 8)
  return [{ tone: 'info', text: 'All clear!', detail: 'No critical actions needed right now' }]
}
