import { type Day, readDay } from '#lib/day.ts'
import type { Notes } from '#lib/notes/blocks.ts'
import { withTerms } from '#lib/notes/grantNotes.ts'
import { sum } from '#lib/number.ts'
import { type Grant, isOutstanding, wholeNumber } from './grant.ts'
import { hasLapsed } from './leaving.ts'
import { grantVesting, vestingTerms } from './vesting.ts'

/** A grant as it is stored, or with the terms of its notes read already. */
export type CountedGrant = Omit<Grant, 'id'> & { notes?: Notes }

/**
 * The shares that a grant takes from the pool on a day: those that its holder has exercised or can still
 * come to. Nothing vests for someone who has left, and nothing can be exercised once the time for it is
 * over, whether or not anybody has closed the grant since.
 */
export function grantBudgetUnits(grant: CountedGrant, today: Day): number {
  const exercised = wholeNumber(grant.shares_exercised)
  if (!isOutstanding(grant) || hasLapsed(grant, today)) return exercised
  const left = readDay(grant.termination_date)
  const termed = { id: '', ...(grant.terms === undefined ? withTerms(grant) : grant) }
  // Without a beginning, nobody can say how much had vested.
  if (!left || today <= left || !readDay(vestingTerms(termed).startDate)) {
    return wholeNumber(grant.shares_granted)
  }
  return Math.max(exercised, grantVesting(termed, left).vestedShares)
}

/** Shares that a grant still gives a right to; exercised ones are issued shares by now. */
export const openGrantShares = (grant: CountedGrant, today: Day): number =>
  grantBudgetUnits(grant, today) - wholeNumber(grant.shares_exercised)

/** What people have of grants on the books, how much of it has vested and was exercised, and what leavers gave back. */
export function summarizeOutstanding(grants: readonly (Grant & CountedGrant)[], today: Day) {
  const counted = grants.map((grant) => {
    const units = grantBudgetUnits(grant, today)
    const hasLeft = grant.termination_date && grant.termination_date <= today
    return {
      units,
      vested: Math.min(units, grantVesting(grant, today).vestedShares),
      returned: hasLeft ? wholeNumber(grant.shares_granted) - units : 0,
    }
  })
  return {
    outstanding: sum(counted.map(({ units }) => units)),
    vested: sum(counted.map(({ vested }) => vested)),
    exercised: sum(grants.map((grant) => wholeNumber(grant.shares_exercised))),
    fromLeavers: sum(counted.map(({ returned }) => returned)),
  }
}
