import { type Day, localToday, readDay } from '#lib/day.ts'
import { grantBudgetUnits } from '#lib/grants/budgetUnits.ts'
import { isClosed, wholeNumber } from '#lib/grants/grant.ts'
import { grantVesting, vestingTerms } from '#lib/grants/vesting.ts'
import { sum, toNumber } from '#lib/number.ts'
import {
  countedGrants,
  type PoolClass,
  type PoolGrant,
  poolIdOf,
  poolsAmong,
} from './poolGrants.ts'

interface VestingParts {
  vestedExercised: number
  vestedUnexercised: number
  unvested: number
  /** Of grants without a vesting start that can be read: nobody can say how much has vested. */
  unknown: number
}

export interface PoolVestingRow extends VestingParts {
  id: string
  name: string
  authorized: number
  granted: number
}

/** The vested shares of a grant on a day, or nothing when its vesting has no start to count from. */
export function vestedSharesAt(grant: PoolGrant, day: Day): number | undefined {
  if (!isClosed(grant) && !readDay(vestingTerms(grant).startDate)) return undefined
  return grantVesting(grant, day).vestedShares
}

function partsOf(grant: PoolGrant, day: Day): VestingParts {
  const shares = grantBudgetUnits(grant, day)
  const exercised = Math.min(shares, wholeNumber(grant.shares_exercised))
  const known = vestedSharesAt(grant, day)
  if (known === undefined) {
    return {
      vestedExercised: exercised,
      vestedUnexercised: 0,
      unvested: 0,
      unknown: shares - exercised,
    }
  }
  const vested = Math.min(shares, known)
  // Shares bought before they vest are not vested yet.
  const vestedExercised = Math.min(vested, exercised)
  return {
    vestedExercised,
    vestedUnexercised: vested - vestedExercised,
    unvested: shares - vested,
    unknown: 0,
  }
}

/** What a pool can't hold is taken off what is least certain to be bought. */
const leastCertainFirst = ['unvested', 'unknown', 'vestedUnexercised', 'vestedExercised'] as const

export function buildPoolVestingBreakdown(
  shareClasses: readonly PoolClass[],
  grants: readonly PoolGrant[],
  cutoffISO?: Day,
  today: Day = localToday(),
): PoolVestingRow[] {
  const pools = poolsAmong(shareClasses)
  const [fallback] = pools
  if (!fallback) return []
  const byPool = Map.groupBy(countedGrants(grants, cutoffISO), (grant) =>
    poolIdOf(grant, fallback.id),
  )
  return pools.map(({ id, name, authorized_shares }) => {
    const authorized = toNumber(authorized_shares)
    const own = (byPool.get(id) ?? []).map((grant) => partsOf(grant, cutoffISO ?? today))
    const total = (part: keyof VestingParts) => sum(own.map((parts) => parts[part]))
    const parts: VestingParts = {
      vestedExercised: total('vestedExercised'),
      vestedUnexercised: total('vestedUnexercised'),
      unvested: total('unvested'),
      unknown: total('unknown'),
    }
    let excess = Math.max(0, sum(Object.values(parts)) - authorized)
    for (const part of leastCertainFirst) {
      const taken = Math.min(excess, parts[part])
      parts[part] -= taken
      excess -= taken
    }
    return { id, name, authorized, granted: sum(Object.values(parts)), ...parts }
  })
}
