import { type Day, localToday } from '#lib/day.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { type Grant, wholeNumber } from '#lib/grants/grant.ts'
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { grantStatuses, grantTypes } from '../../grants/grantWords.ts'
import {
  countedGrants,
  type PoolClass,
  type PoolGrant,
  poolIdOf,
  poolsAmong,
} from './poolGrants.ts'

export type GroupBy = 'pool' | 'planType' | 'grantYear' | 'status'

export interface PoolUtilizationRow {
  id: string
  name: string
  authorized: number
  granted: number
  exercised: number
  available: number
  utilizationPct: number
}

const unassigned = 'Unassigned'

const groupName: Record<Exclude<GroupBy, 'pool'>, (grant: Grant) => string | undefined> = {
  planType: ({ grant_type: type }) =>
    type ? (grantTypes[type.toLowerCase()]?.short ?? type) : undefined,
  grantYear: ({ grant_date: day }) => day?.slice(0, 4),
  status: ({ status }) => grantStatuses[status.toLowerCase()]?.label ?? status,
}

/** More than there is can't be granted from a pool; what was exercised is told as it is. */
function rowOf(
  id: string,
  name: string,
  authorized: number,
  day: Day,
  grants: readonly PoolGrant[] = [],
): PoolUtilizationRow {
  const granted = Math.min(authorized, sum(grants.map((grant) => grantBudgetUnits(grant, day))))
  return {
    id,
    name,
    authorized,
    granted,
    exercised: sum(grants.map((grant) => wholeNumber(grant.shares_exercised))),
    available: Math.max(0, authorized - granted),
    utilizationPct: percentOfWhole(granted, authorized),
  }
}

/** How much of each pool is granted on a day, or of all pools by another view of the grants. */
export function buildUtilizationRows(
  shareClasses: readonly PoolClass[],
  grants: readonly PoolGrant[],
  cutoffISO?: string,
  groupBy: GroupBy = 'pool',
  today: Day = localToday(),
): PoolUtilizationRow[] {
  const pools = poolsAmong(shareClasses)
  const [fallback] = pools
  if (!fallback) return []
  const day = cutoffISO ?? today
  const counted = countedGrants(grants, cutoffISO, day)
  if (groupBy === 'pool') {
    const byPool = Map.groupBy(counted, (grant) => poolIdOf(grant, fallback.id))
    return pools.map(({ id, name, authorized_shares }) =>
      rowOf(id, name, toNumber(authorized_shares), day, byPool.get(id)),
    )
  }
  const whole = sum(pools.map((pool) => toNumber(pool.authorized_shares)))
  const groups = Map.groupBy(counted, (grant) => groupName[groupBy](grant) || unassigned)
  return [...groups]
    .map(([name, own]) => rowOf(`${groupBy}:${name}`, name, whole, day, own))
    .filter(({ name, granted }) => granted > 0 || name === unassigned)
    .sort((a, b) =>
      groupBy === 'grantYear' ? a.name.localeCompare(b.name) : b.granted - a.granted,
    )
}
