import { type Day, localToday } from '#lib/day.ts'
import { isPool } from '#lib/equity/fullyDiluted.ts'
import type { Numeric, ShareClass } from '#lib/equity/records.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import type { Grant } from '#lib/grants/grant.ts'

export type PoolClass = Pick<ShareClass, 'id' | 'name' | 'class_type' | 'authorized_shares'> & {
  archived_at?: string | null
}

export type PoolGrant = Grant & { share_class_id?: string | null }

export const poolsAmong = (shareClasses: readonly PoolClass[]): PoolClass[] =>
  shareClasses.filter((shareClass) => isPool({ archived_at: null, ...shareClass }))

/** A company whose pool is no share class has it in its profile, as on the cap table. */
export function poolClasses(
  shareClasses: readonly PoolClass[],
  optionPoolAuthorized: Numeric,
): PoolClass[] {
  const pools = poolsAmong(shareClasses)
  if (pools.length > 0 || !Number(optionPoolAuthorized)) return pools
  return [
    {
      id: 'profile',
      name: 'Option pool',
      class_type: 'option_pool',
      authorized_shares: optionPoolAuthorized,
    },
  ]
}

/** A grant that names no pool is the first pool's. */
export const poolIdOf = (grant: PoolGrant, fallbackPoolId: string): string =>
  grant.share_class_id || fallbackPoolId

export const isAfter = (grant: PoolGrant, cutoffISO: string | undefined): boolean =>
  Boolean(cutoffISO && grant.grant_date && grant.grant_date > cutoffISO)

/**
 * The grants that take shares from a pool on a day. Of a cancelled or expired one only the exercised
 * shares are left: they were issued and don't come back.
 */
export const countedGrants = <G extends PoolGrant>(
  grants: readonly G[],
  cutoffISO: string | undefined,
  day: Day = cutoffISO ?? localToday(),
): G[] => grants.filter((grant) => grantBudgetUnits(grant, day) > 0 && !isAfter(grant, cutoffISO))
