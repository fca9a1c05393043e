import { addDays, type Day, daysBetween, readDay } from '#lib/day.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { lastDayOf } from '#lib/grants/leaving.ts'
import { toNumber } from '#lib/number.ts'
import { isAfter, type PoolClass, type PoolGrant, poolIdOf } from './poolGrants.ts'

export interface PoolSeriesPoint {
  date: Day
  granted: number
  available: number
}

export type RunwayStatus = 'exhausted' | 'critical' | 'warning' | 'watch' | 'healthy' | 'unknown'

export interface PoolForecast {
  /** Shares granted a day. */
  burnPerDay: number
  runwayDays: number
  runwayMonths: number
  projectedExhaustionISO?: Day
  status: RunwayStatus
  suggestedTopUp: number
  sufficientData: boolean
}

/** What one pool has granted at the end of each of the days up to a date, oldest first. */
export function buildPoolGrantSeries(
  pool: Pick<PoolClass, 'id' | 'authorized_shares'>,
  grants: readonly PoolGrant[],
  fallbackPoolId: string,
  asOfISO: string,
  days: number,
): PoolSeriesPoint[] {
  const last = readDay(asOfISO)
  if (!last) return []
  const count = Math.max(2, Math.trunc(days))
  const first = addDays(last, 1 - count)
  const authorized = toNumber(pool.authorized_shares)
  const added = Array.from({ length: count }, () => 0)
  for (const grant of grants) {
    if (isAfter(grant, last) || poolIdOf(grant, fallbackPoolId) !== pool.id) continue
    // Older grants, and those without a date, are there from the beginning. What people who left don't
    // earn comes back the day after, and what they don't exercise once the time for it is over.
    const granted = readDay(grant.grant_date) ?? first
    const ends = [readDay(grant.termination_date), lastDayOf(grant)]
    const changes = ends.flatMap((day) => (day && day >= granted ? addDays(day, 1) : []))
    let units = 0
    for (const day of [granted, ...changes.sort()].filter((each) => each <= last)) {
      const now = grantBudgetUnits(grant, day)
      added[Math.max(0, daysBetween(first, day))]! += now - units
      units = now
    }
  }
  let total = 0
  return added.map((shares, i) => {
    total += shares
    const granted = Math.min(total, authorized)
    return { date: addDays(first, i), granted, available: Math.max(0, authorized - granted) }
  })
}

/** What was granted a day between the first and the last of these. */
const estimateBurn = (granted: readonly number[]): number =>
  (granted.at(-1)! - granted[0]!) / (granted.length - 1)

const daysPerMonth = 30

/** The shares that are missing for the pool to last so many months. */
const topUpFor = (available: number, burnPerDay: number, months: number): number =>
  Math.max(0, Math.ceil(burnPerDay * months * daysPerMonth - available))

const statusOf = (months: number): RunwayStatus =>
  months < 3 ? 'critical' : months < 6 ? 'warning' : months < 12 ? 'watch' : 'healthy'

/** How long a pool lasts when as much is granted as in the window before. */
export function forecastPoolRunway(
  series: readonly PoolSeriesPoint[],
  options: { targetMonths?: number; lookbackDays?: number } = {},
): PoolForecast {
  const targetMonths = Math.max(1, options.targetMonths ?? 12)
  const lookback = Math.max(2, Math.trunc(options.lookbackDays ?? series.length))
  const window = series.slice(-lookback)
  const last = window.at(-1)
  const endless = { runwayDays: Number.POSITIVE_INFINITY, runwayMonths: Number.POSITIVE_INFINITY }
  if (last && last.available <= 0) {
    return {
      burnPerDay: 0,
      runwayDays: 0,
      runwayMonths: 0,
      projectedExhaustionISO: last.date,
      status: 'exhausted',
      suggestedTopUp: topUpFor(0, 0, targetMonths),
      sufficientData: true,
    }
  }
  const granted = window.map((point) => point.granted)
  if (!last || window.length < 7 || new Set(granted).size < 2) {
    return {
      ...endless,
      burnPerDay: 0,
      status: 'unknown',
      suggestedTopUp: 0,
      sufficientData: false,
    }
  }
  const burnPerDay = estimateBurn(granted)
  if (burnPerDay <= 0) {
    return { ...endless, burnPerDay, status: 'healthy', suggestedTopUp: 0, sufficientData: true }
  }
  const runwayDays = last.available / burnPerDay
  const runwayMonths = runwayDays / daysPerMonth
  const status = statusOf(runwayMonths)
  return {
    burnPerDay,
    runwayDays,
    runwayMonths,
    projectedExhaustionISO: addDays(last.date, Math.round(runwayDays)),
    status,
    suggestedTopUp: status === 'healthy' ? 0 : topUpFor(last.available, burnPerDay, targetMonths),
    sufficientData: true,
  }
}
