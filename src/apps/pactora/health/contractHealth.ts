/*
 * Turns a contract's dates into a score from 0 to 100, and many such scores into a summary.
 * `judgeContract` runs three scorers, blends their weighted average with the worst score and picks
 * a grade. `summarizeContractHealth` then takes those results and counts grades, bands and issues
 * without looking at the dates again. The functions keep no state.
 */
import { daysUntil } from '../renewals/renewalUrgency.ts'

export interface DatedContract {
  id: string
  title: string
  effective_date: string | null
  expiration_date: string | null
  auto_renew: boolean
  renewal_notice_date: string | null
}

export type HealthSeverity = 'good' | 'warning' | 'danger'

export interface HealthFactor {
  factor: string
  label: string
  severity: HealthSeverity
  score: number
  message: string
}

export interface ContractHealth {
  contract: DatedContract
  overallScore: number
  grade: string
  factors: HealthFactor[]
}

/**
 * Lets the scorers return bare tuples, which `factorOf` turns into named fields.
 */
type Judged = [severity: HealthSeverity, score: number, message: string]

const factorOf = (factor: string, label: string, [severity, score, message]: Judged) => ({
  factor,
  label,
  severity,
  score,
  message,
})

/**
 * A contract that ends today has 0 days left and is not yet expired. Day 30 is still danger, day
 * 31 a warning, and from day 91 on it is good.
 */
export function scoreExpirationProximity(
  { expiration_date }: DatedContract,
  now = Date.now(),
): HealthFactor {
  const judge = (): Judged => {
    if (!expiration_date) return ['warning', 60, 'No expiration date set']
    const days = daysUntil(expiration_date, now)
    if (days < 0) return ['danger', 0, `Expired ${-days} days ago`]
    const message = `Expires in ${days} days`
    if (days <= 30) return ['danger', 20, message]
    return days <= 90 ? ['warning', 60, message] : ['good', 100, message]
  }
  return factorOf('expiration_proximity', 'Expiration', judge())
}

/**
 * Null and an empty string both count as missing. One gap gives 60, two give 30; a missing end
 * also costs points in `scoreExpirationProximity`.
 */
export function scoreKeyDates({ effective_date, expiration_date }: DatedContract): HealthFactor {
  const missing = [
    !effective_date && 'effective date',
    !expiration_date && 'expiration date',
  ].filter(Boolean)
  const judged: Judged =
    missing.length === 0
      ? ['good', 100, 'All key dates are set']
      : [
          missing.length === 1 ? 'warning' : 'danger',
          missing.length === 1 ? 60 : 30,
          `Missing: ${missing.join(', ')}`,
        ]
  return factorOf('missing_dates', 'Key Dates', judged)
}

export function scoreAutoRenewRisk(
  { auto_renew, renewal_notice_date }: DatedContract,
  now = Date.now(),
): HealthFactor {
  const judge = (): Judged => {
    if (!auto_renew) return ['good', 100, 'No auto-renewal risk']
    if (!renewal_notice_date) return ['warning', 50, 'Auto-renews without notice date']
    const days = daysUntil(renewal_notice_date, now)
    // Zero days counts as passed here, unlike with expiration, so a caller who wants the last day
    // to count must shift `now`.
    if (days <= 0) return ['danger', 10, 'Notice deadline has passed']
    const message = `Notice deadline in ${days}d`
    return days <= 30 ? ['warning', 40, message] : ['good', 80, message]
  }
  return factorOf('auto_renew_risk', 'Auto-Renewal', judge())
}

/** What each factor counts in their average. */
const weights = [0.45, 0.2, 0.35]

/**
 * Must stay in descending order, since the first row whose least score is reached wins. The 0 row
 * catches the rest.
 */
const grades: readonly [least: number, grade: string][] = [
  [85, 'A'],
  [70, 'B'],
  [55, 'C'],
  [40, 'D'],
  [0, 'F'],
]

/** How a contract fares on a day that begins at this moment. */
export function judgeContract(contract: DatedContract, now: number): ContractHealth {
  const { renewal_notice_date } = contract
  // All day long, notice can still be given on its last day.
  const isLastDay = renewal_notice_date !== null && Date.parse(renewal_notice_date) === now
  // The order must match `weights`, which are applied by position. On the last day of notice, one
  // millisecond less makes the deadline 1 day away instead of 0, so it scores 40 and not 10.
  const factors = [
    scoreExpirationProximity(contract, now),
    scoreKeyDates(contract),
    scoreAutoRenewRisk(contract, isLastDay ? now - 1 : now),
  ]
  const scores = factors.map(({ score }) => score)
  // An expired contract with the other factors at 100 averages 55; halved with its lowest score,
  // 0, that gives 27.5, rounded to 28: an F instead of a C.
  const average = scores.reduce((sum, score, i) => sum + score * weights[i]!, 0)
  // What is over or about to be isn't made up for by dates that are filled in.
  const overallScore = Math.round((average + Math.min(...scores)) / 2)
  const grade = grades.find(([least]) => overallScore >= least)![1]
  return { contract, overallScore, grade, factors }
}

export type HealthBand = 'healthy' | 'warning' | 'critical'

/**
 * The limits line up with the grades: A and B are healthy, C and D a warning, F critical.
 */
export const bandOf = (score: number): HealthBand =>
  score >= 70 ? 'healthy' : score >= 40 ? 'warning' : 'critical'

export function summarizeContractHealth(all: readonly ContractHealth[]) {
  const gradeDistribution: Record<string, number> = {}
  const bands = { healthy: 0, warning: 0, critical: 0 }
  const issues = new Map<string, { factor: string; label: string; count: number }>()
  let sum = 0
  for (const { overallScore, grade, factors } of all) {
    sum += overallScore
    gradeDistribution[grade] = (gradeDistribution[grade] ?? 0) + 1
    bands[bandOf(overallScore)] += 1
    // Warning and danger count alike, once per contract and factor. Factors with equal counts keep
    // the order in which they were first met, because the sort is stable.
    for (const { factor, label, severity } of factors) {
      if (severity === 'good') continue
      const issue = issues.get(factor) ?? { factor, label, count: 0 }
      issue.count += 1
      issues.set(factor, issue)
    }
  }
  // An empty list averages 0 instead of dividing by zero.
  return {
    avgScore: all.length > 0 ? Math.round(sum / all.length) : 0,
    gradeDistribution,
    totalContracts: all.length,
    healthyCount: bands.healthy,
    warningCount: bands.warning,
    criticalCount: bands.critical,
    topIssues: [...issues.values()].sort((a, b) => b.count - a.count).slice(0, 5),
  }
}

export type ContractHealthSummary = ReturnType<typeof summarizeContractHealth>
