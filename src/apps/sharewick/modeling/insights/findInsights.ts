import { plainFixed, type WriteFixed } from '#core/ui/numberLocale.ts'
import { addMonths, type Day, monthsBetween } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import type { PoolForecast, RunwayStatus } from '../pool/poolRunway.ts'
import type { EquityAnalytics } from './equityAnalytics.ts'

type InsightSeverity = 'positive' | 'warning' | 'critical' | 'info'

/** One finding in a company's figures. */
export interface Insight {
  id: string
  severity: InsightSeverity
  title: string
  category: string
  metric?: string
  message: string
}

interface Findings {
  analytics: EquityAnalytics
  pools: { name: string; forecast: PoolForecast }[]
  today: Day
  formatNumber: (value: number) => string
  formatDate: (day: Day) => string
  /** With one decimal unless told otherwise. */
  fixed?: WriteFixed
}

const mostUrgentFirst: InsightSeverity[] = ['critical', 'warning', 'info', 'positive']

const runwaySeverity: Partial<Record<RunwayStatus, InsightSeverity>> = {
  exhausted: 'critical',
  critical: 'critical',
  warning: 'warning',
  watch: 'info',
  healthy: 'positive',
}

/** The pool that runs out first. */
function poolInsight({
  pools,
  formatNumber,
  formatDate,
  fixed = plainFixed,
}: Findings): Insight | undefined {
  const [first] = pools
    .filter(({ forecast }) => forecast.sufficientData)
    .sort((a, b) => a.forecast.runwayDays - b.forecast.runwayDays)
  const severity = first && runwaySeverity[first.forecast.status]
  if (!first || !severity) return undefined
  const { name, forecast } = first
  const { projectedExhaustionISO: until, runwayMonths, suggestedTopUp } = forecast
  const common = { id: 'pool-runway', severity, category: 'Option pool' }
  if (forecast.status === 'exhausted') {
    return {
      ...common,
      title: 'The pool is used up',
      message: `Every share of “${name}” is granted. New grants need a larger pool first.`,
    }
  }
  if (!until) return undefined
  const topUp = suggestedTopUp
    ? ` ${formatNumber(suggestedTopUp)} more shares would make it last a year.`
    : ''
  // A pace of one year says nothing of the next century.
  if (runwayMonths > 120) {
    return {
      ...common,
      title: 'The pool lasts',
      metric: 'over 10 years',
      message: `Granting as in the last year, “${name}” needs no more shares for now.`,
    }
  }
  return {
    ...common,
    title: severity === 'positive' ? 'The pool lasts' : 'The pool is running out',
    metric: `${fixed(runwayMonths, runwayMonths < 24 ? 1 : 0)} months`,
    message: `Granting as in the last year, “${name}” is empty on ${formatDate(until)}.${topUp}`,
  }
}

function founderInsight({ analytics, fixed = plainFixed }: Findings): Insight | undefined {
  const { founderDilutedPct: held, benchmark } = analytics
  const { foundersPct: median, label } = benchmark
  if (!median || held === 0) return undefined
  const isBelow = held < median
  return {
    id: 'founder-ownership',
    severity: isBelow ? 'warning' : 'positive',
    category: 'Ownership',
    title: isBelow ? 'Founders hold less than most' : 'Founders hold a solid part',
    metric: `${fixed(held)}%`,
    message: `Fully diluted. After ${label}, the median founding team holds ${median}%.`,
  }
}

/** What the company was worth before its latest priced round, against its value after the one before. */
function valueInsight({ analytics, fixed = plainFixed }: Findings): Insight | undefined {
  const priced = analytics.valHistory.filter(({ preMoney, postMoney }) => preMoney && postMoney)
  const [before, latest] = priced.slice(-2)
  if (!before || !latest) return undefined
  const multiple = latest.preMoney / before.postMoney
  const isDown = multiple < 1
  return {
    id: 'value-change',
    severity: isDown ? 'warning' : 'positive',
    category: 'Valuation',
    title: isDown ? `${latest.name} was a down round` : `Worth more at ${latest.name}`,
    metric: `${fixed(multiple)}×`,
    message: isDown
      ? `The company went into it at less than it was worth after ${before.name}. Check what the protected share classes gain.`
      : `The company went into it at ${fixed(multiple)} times its value after ${before.name}.`,
  }
}

function dilutionInsight({ analytics, fixed = plainFixed }: Findings): Insight | undefined {
  const latest = analytics.dilutionPerRound.findLast(({ dilution }) => dilution > 0)
  if (!latest) return undefined
  return {
    id: 'round-dilution',
    severity: 'info',
    category: 'Dilution',
    title: `What ${latest.name} sold`,
    metric: `${fixed(latest.dilution)}%`,
    message: 'Of all shares right after the round. Everyone before it was diluted by as much.',
  }
}

/** A valuation protects new grants for a year at most. */
function valuationInsight({ analytics, today, formatDate }: Findings): Insight | undefined {
  const day = analytics.latestValuation?.valuation_date
  if (!day || today < addMonths(day, 12)) return undefined
  return {
    id: 'valuation-age',
    severity: 'warning',
    category: 'Valuation',
    title: 'The share valuation is old',
    metric: plural(monthsBetween(day, today), 'month'),
    message: `The latest one is of ${formatDate(day)}. Get a new one before the next grant.`,
  }
}

function exerciseInsight({
  analytics,
  formatNumber,
  fixed = plainFixed,
}: Findings): Insight | undefined {
  const { totalVested, totalGranted } = analytics
  if (totalVested === 0) return undefined
  return {
    id: 'vested-options',
    severity: 'info',
    category: 'Team',
    title: 'Options that can be exercised',
    metric: formatNumber(totalVested),
    message: `${fixed((totalVested / totalGranted) * 100)}% of all open options have vested and can become shares at any time.`,
  }
}

/** What the company's own figures say, the most urgent first. A finding without its figure is left out. */
export const findInsights = (findings: Findings): Insight[] =>
  [poolInsight, valuationInsight, founderInsight, valueInsight, dilutionInsight, exerciseInsight]
    .flatMap((find) => find(findings) ?? [])
    .sort((a, b) => mostUrgentFirst.indexOf(a.severity) - mostUrgentFirst.indexOf(b.severity))
