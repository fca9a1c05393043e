import { addDays, type Day, daysBetween, readDay } from '#lib/day.ts'
import { normalizeEmail } from '#lib/email.ts'
import { PeopleIndex } from '#lib/equity/holders.ts'
import { sum } from '#lib/number.ts'
import {
  type EarnedLot,
  type Grant,
  grantTypeOf,
  isClosed,
  isOutstanding,
  isStockAward,
  optionTypes,
  wholeNumber,
} from './grant.ts'
import { grantVesting } from './vesting.ts'

const usualWindowDays = 90
const exercisableStatuses = ['accepted', 'vesting', 'fully_vested', 'exercised', 'terminated']

/** Someone as one record knows them; others may spell the name differently or lack the address. */
export interface KnownPerson {
  name: string
  email?: string | null
  shareholderId?: string | null
}

export const recipientOf = (grant: Grant): KnownPerson => ({
  name: grant.recipient_name ?? '',
  email: grant.recipient_email,
  shareholderId: grant.shareholder_id,
})

/** All live grants of one person, whichever of their names, addresses or holdings they name. */
export function liveGrantsOf<G extends Grant>(
  knownAs: readonly KnownPerson[],
  grants: readonly G[],
): G[] {
  const people = new PeopleIndex(knownAs)
  const emails = new Set(knownAs.map(({ email }) => normalizeEmail(email)).filter(Boolean))
  const holders = new Set(knownAs.flatMap(({ shareholderId }) => shareholderId ?? []))
  return grants.filter((grant) => {
    const recipient = recipientOf(grant)
    return (
      isOutstanding(grant) &&
      (holders.has(recipient.shareholderId ?? '') ||
        emails.has(normalizeEmail(recipient.email)) ||
        people.first(recipient) !== undefined)
    )
  })
}

/**
 * Those of a person's grants that a last day is about. Whoever came back has others, which ended with the time
 * before and must not vest on.
 */
export const grantsEndingWith = <G extends Pick<Grant, 'termination_date'>>(
  lastDays: readonly (string | null | undefined)[],
  grants: readonly G[],
): G[] => {
  const days = new Set(lastDays.map((day) => day ?? null))
  return grants.filter(({ termination_date: day }) => days.has(day ?? null))
}

/** The last day on which someone who left can exercise vested options. */
export function postTerminationDeadline(grant: Omit<Grant, 'id'>): Day | undefined {
  const left = readDay(grant.termination_date)
  if (!left) return undefined
  const days = grant.ptt_window_days_override || grant.exercise_window_days || usualWindowDays
  const deadline = addDays(left, wholeNumber(days))
  const expiry = readDay(grant.expiration_date)
  return expiry && expiry < deadline ? expiry : deadline
}

/** The last day to exercise, which comes sooner for whoever has left. */
export const lastDayOf = (grant: Omit<Grant, 'id'>): Day | undefined =>
  (!isStockAward(grant) && postTerminationDeadline(grant)) || readDay(grant.expiration_date)

/** Whether the last day to exercise is over. Shares that were awarded stay. */
export function hasLapsed(grant: Omit<Grant, 'id'>, today: Day): boolean {
  const lastDay = lastDayOf(grant)
  return !isStockAward(grant) && lastDay !== undefined && today > lastDay
}

/** How many options the holder may exercise on a day. */
export function exercisableShares(grant: Grant, today: Day): number {
  const lastDay = postTerminationDeadline(grant) ?? readDay(grant.expiration_date)
  if (
    !optionTypes.includes(grantTypeOf(grant)) ||
    !exercisableStatuses.includes(grant.status.toLowerCase()) ||
    grant.archived_at ||
    // Vesting may count from a day before the grant, exercising doesn't.
    (grant.grant_date && today < grant.grant_date) ||
    (lastDay && today > lastDay)
  ) {
    return 0
  }
  const stays = !grant.termination_date || today < grant.termination_date
  const open =
    grant.early_exercise_allowed && stays
      ? wholeNumber(grant.shares_granted)
      : grantVesting(grant, today).vestedShares
  return Math.max(0, open - wholeNumber(grant.shares_exercised))
}

export interface PostTerminationWindow {
  deadline: Day
  /** Below 0 once the window has expired; 0 on its last day. */
  daysLeft: number
  urgency: 'expired' | 'soon' | 'open'
  title: string
  exercisable: number
  /** What goes back to the pool when the grant lapses; 0 when there is nothing to lapse. */
  unvested: number
}

export function postTerminationWindow(grant: Grant, today: Day): PostTerminationWindow | undefined {
  const deadline = postTerminationDeadline(grant)
  if (!deadline) return undefined
  const daysLeft = daysBetween(today, deadline)
  const expired = daysLeft < 0
  return {
    deadline,
    daysLeft,
    urgency: expired ? 'expired' : daysLeft <= 14 ? 'soon' : 'open',
    title: expired
      ? 'PTE window expired'
      : `${daysLeft} ${daysLeft === 1 ? 'day' : 'days'} to exercise`,
    exercisable: exercisableShares(grant, today),
    unvested: unvestedAtLeaving(grant),
  }
}

/** Exercised shares that had not vested by the last day: the company may buy them back. */
export function exercisedUnvested(grant: Grant): number {
  const left = readDay(grant.termination_date)
  if (!left) return 0
  return Math.max(0, wholeNumber(grant.shares_exercised) - grantVesting(grant, left).vestedShares)
}

/** What lapses: shares that were exercised don't come back by themselves. */
export function unvestedAtLeaving(grant: Grant): number {
  const left = readDay(grant.termination_date)
  if (!left || isClosed(grant) || grant.status === 'exercised') return 0
  return Math.max(0, grantVesting(grant, left).unvestedShares - exercisedUnvested(grant))
}

/** What the company had let vest early, and a last day before that would take away again. */
export function lostEarlyVests(grant: Grant, lastDay: Day, today: Day): EarnedLot[] {
  const lots: EarnedLot[] = Array.isArray(grant.early_vests) ? grant.early_vests : []
  return lots.filter(({ day }) => day > lastDay && day <= today)
}

/** Whether a last day that came from HR leaves the company something to decide. */
export const needsDecision = (grant: Grant, today: Day): boolean => {
  const left = readDay(grant.termination_date)
  return (
    Boolean(left) &&
    (exercisedUnvested(grant) > 0 || lostEarlyVests(grant, left!, today).length > 0)
  )
}

/** The shares of people who left that go back to the reserve when their grants lapse. */
export function summarizeTerminatedUnvested(grants: Grant[]) {
  const found = grants
    .map((grant) => ({
      id: grant.id,
      recipient_name: grant.recipient_name,
      unvested: unvestedAtLeaving(grant),
    }))
    .filter((grant) => grant.unvested > 0)
    .sort((a, b) => b.unvested - a.unvested)
  return {
    totalUnvested: sum(found.map((grant) => grant.unvested)),
    grantCount: found.length,
    grants: found,
  }
}
