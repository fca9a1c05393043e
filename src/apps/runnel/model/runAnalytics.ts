/*
 * Turns a list of runs and a list of workflows into figures for charts: totals, rates, a ranking
 * of workflows, a daily series and a histogram of durations. All of it is computed afresh from the
 * arguments, and neither list is changed. Totals, days and durations come from the runs, while the
 * ranking rests on the counters that each workflow carries, so the two need not agree.
 */
import { writeInWords } from '#core/ui/notation.ts'
import type { RunnelRun, RunnelWorkflow } from './workflow.ts'

/**
 * The lower bound belongs to a bucket and the upper one doesn't, so a duration of exactly 500
 * counts under "500ms-1s" alone.
 */
const buckets = [
  ['<100ms', 0, 100],
  ['100-500ms', 100, 500],
  ['500ms-1s', 500, 1000],
  ['1-3s', 1000, 3000],
  ['3s+', 3000, Number.POSITIVE_INFINITY],
] as const

/** Sums up past runs, by day for a range of "7d", "30d" or else 90 days. */
export function computeRunAnalytics(
  runs: readonly RunnelRun[],
  workflows: readonly RunnelWorkflow[],
  range: string,
  now = new Date(),
) {
  const count = (status: RunnelRun['status']) => runs.filter((run) => run.status === status).length
  const [success, failed, running] = [count('success'), count('failed'), count('running')]
  const days = { '7d': 7, '30d': 30 }[range] ?? 90
  const durations = runs.map(({ duration_ms }) => duration_ms).filter(Boolean)
  return {
    total: runs.length,
    success,
    failed,
    running,
    avgDuration: durations.reduce((a, b) => a + b, 0) / Math.max(runs.length, 1),
    successRate: runs.length ? Math.round((success / runs.length) * 100) : 0,
    perWorkflow: workflows
      .map(({ name, run_count, error_count, status }) => ({
        name,
        runs: run_count,
        errors: error_count,
        successRate: run_count ? Math.round(((run_count - error_count) / run_count) * 100) : 0,
        status,
      }))
      .sort((a, b) => b.runs - a.runs),
    statusDist: [
      { name: 'Success', value: success, color: '#10b981' },
      { name: 'Failed', value: failed, color: '#ef4444' },
      { name: 'Running', value: running, color: '#d946ef' },
    ].filter(({ value }) => value > 0),
    timeSeries: Array.from({ length: days }, (_, i) => {
      const moment = new Date(now)
      // Runs from the oldest day to that of now: of 7 days, i = 0 goes back 6 and i = 6 none.
      // setDate rolls over into the month before when the day falls below 1.
      moment.setDate(moment.getDate() - (days - 1 - i))
      const date = moment.toISOString().slice(0, 10)
      // Days are matched as text, so started_at has to be an ISO string in UTC, as toISOString
      // writes it.
      const own = runs.filter(({ started_at }) => started_at.startsWith(date))
      return {
        date,
        success: own.filter(({ status }) => status === 'success').length,
        failed: own.filter(({ status }) => status === 'failed').length,
        total: own.length,
        label: writeInWords(`${date}T00:00:00Z`, {
          month: 'short',
          day: 'numeric',
          timeZone: 'UTC',
        }),
      }
    }),
    durationBuckets: buckets.map(([name, min, max]) => ({
      range: name,
      min,
      max,
      count: durations.filter((duration) => duration >= min && duration < max).length,
    })),
  }
}
