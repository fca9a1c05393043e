import { addDays, addMonths, type Day, daysBetween, monthsBetween, readDay } from '#lib/day.ts'
import { clamp, sum } from '#lib/number.ts'
import {
  type EarnedLot,
  type Grant,
  type GrantTerms,
  isClosed,
  isVesting,
  percentOf,
  wholeNumber,
} from './grant.ts'

/** What was agreed about a grant's vesting. The length is the period, or else what lies between the dates. */
interface VestingTerms {
  sharesGranted: number
  startDate?: string | null
  endDate?: string | null
  periodMonths?: number | null
  cliffMonths?: number | null
  /** "monthly", "quarterly", "annual", or "cliff" for all at once. */
  schedule?: string | null
  /** The day the holder left; nothing vests after it. */
  leftOn?: string | null
  conditions?: GrantTerms['conditions']
  /** What vests on days of its own. It comes off the end of the schedule. */
  early?: EarnedLot[]
  /** What contributions have earned; where it is set, nothing vests by time. */
  earned?: EarnedLot[]
}

export interface VestEvent {
  vestDate: Day
  shares: number
  /** Whole months of service since the start. */
  months: number
}

export interface VestingState {
  vestedShares: number
  unvestedShares: number
  /** How much of the vesting period has passed, 0 to 100. */
  progressPct: number
  cliffPassed: boolean
  cliffDate?: Day
  fullyVested: boolean
}

export interface NextVest {
  date: Day
  shares: number
}

const usualMonths = 48
const stepMonths: Record<string, number> = { monthly: 1, quarterly: 3, annual: 12 }
/** Conditions in one of these have earned their shares. */
const earnedStatuses = ['met', 'waived']

export function vestingTerms(grant: Grant): VestingTerms {
  return {
    sharesGranted: grant.shares_granted,
    startDate: grant.vesting_start_date ?? grant.grant_date,
    endDate: grant.vesting_end_date,
    periodMonths: grant.vesting_period_months ?? (grant.vesting_end_date ? null : usualMonths),
    cliffMonths: grant.cliff_months,
    schedule: grant.vesting_schedule,
    leftOn: grant.termination_date,
    conditions: grant.terms?.conditions,
    early: Array.isArray(grant.early_vests) ? grant.early_vests : undefined,
    earned: grant.earned,
  }
}

/** A mistyped length must not fill the memory with events. */
const monthsOf = (value: unknown): number => Math.min(wholeNumber(value), 1200)

function spanOf({ startDate, endDate, periodMonths }: VestingTerms) {
  const start = readDay(startDate)
  const end = readDay(endDate)
  if (!start || (!end && periodMonths == null)) return undefined
  // An end date names the last day of the period or the day after it; both are in use.
  const between = end ? Math.max(0, monthsBetween(start, addDays(end, 1))) : undefined
  const months = monthsOf(periodMonths ?? between)
  // The end date is left behind when only the period is edited, so it must agree with the period.
  const agreed = end && end > start && between === months
  return { start, months, end: agreed ? end : addMonths(start, months) }
}

/** The months after the start in which shares vest, first the cliff, last the end of the period. */
function vestMonths(months: number, cliff: number, schedule: string): number[] {
  if (schedule === 'cliff') return [cliff || months]
  const step = stepMonths[schedule] ?? 1
  const found: number[] = []
  for (let month = cliff || step; month < months; month += step) found.push(month)
  return [...found, months]
}

/** Each event gets the shares of the months it covers, rounded down; the last one gets the rest. */
function vestByTime(terms: VestingTerms, shares: number): VestEvent[] {
  const span = spanOf(terms)
  if (!span || shares === 0) return []
  const schedule = terms.schedule?.toLowerCase() || 'monthly'
  const months = vestMonths(span.months, monthsOf(terms.cliffMonths), schedule)
  let left = shares
  return months.map((month, i) => {
    const covered = month - (months[i - 1] ?? 0)
    const part =
      i === months.length - 1 ? left : Math.floor((shares * covered) / Math.max(1, span.months))
    left -= part
    const vestDate = month === span.months ? span.end : addMonths(span.start, month)
    return { vestDate, shares: part, months: month }
  })
}

/** The shares that each condition earns, in whole shares, and those that are left for time. */
export function splitByConditions({ sharesGranted, conditions = [], startDate }: VestingTerms) {
  const shares = wholeNumber(sharesGranted)
  let covered = 0
  const parts = conditions.map(({ sharesPct = 0, status, resolved }) => {
    const upTo = Math.min(100, covered + sharesPct)
    const part = percentOf(shares, upTo) - percentOf(shares, covered)
    covered = upTo
    const isEarned = earnedStatuses.includes(status)
    const decidedOn = status === 'pending' ? undefined : (readDay(resolved) ?? readDay(startDate))
    return { shares: part, isEarned, decidedOn }
  })
  return { parts, byTime: shares - percentOf(shares, covered) }
}

const onDays = (lots: EarnedLot[]): VestEvent[] =>
  lots.map(({ day, shares }) => ({ vestDate: day, shares, months: 0 }))

/** The events in their order, up to so many shares in all. */
function inOrder(events: VestEvent[], most: number): VestEvent[] {
  let left = most
  return events
    .sort((a, b) => a.vestDate.localeCompare(b.vestDate))
    .map((event) => {
      const shares = Math.min(left, event.shares)
      left -= shares
      return { ...event, shares }
    })
}

/** The part that no condition holds: by the schedule, which ends sooner for what vested early. */
export function vestPlain(terms: VestingTerms, shares: number): VestEvent[] {
  const early = onDays(terms.early ?? [])
  const most = Math.max(shares, sum(early.map((event) => event.shares)))
  return inOrder([...vestByTime(terms, shares), ...early], most)
}

/** Shares tied to a condition vest on the day it is met; the rest follows the schedule. */
function vestBySchedule(terms: VestingTerms): VestEvent[] {
  const { parts, byTime } = splitByConditions(terms)
  const met = parts.flatMap(({ shares, isEarned, decidedOn }) =>
    isEarned && decidedOn ? { vestDate: decidedOn, shares, months: 0 } : [],
  )
  return [...vestPlain(terms, byTime), ...met]
}

function vestAll(terms: VestingTerms): VestEvent[] {
  const left = readDay(terms.leftOn)
  const events = terms.earned
    ? onDays([...terms.earned, ...(terms.early ?? [])])
    : vestBySchedule(terms)
  return inOrder(
    events.filter((event) => !left || event.vestDate <= left),
    wholeNumber(terms.sharesGranted),
  )
}

/** The whole schedule by time, as agreed: it adds up to the grant, or to a part of it, whoever leaves. */
export const buildVestEvents = (
  grant: Grant,
  shares = wholeNumber(grant.shares_granted),
): VestEvent[] => vestByTime(vestingTerms(grant), shares)

/** What vests and when, as things stand: with the conditions that are met, and up to the day of leaving. */
export const plannedVests = (grant: Grant): VestEvent[] => vestAll(vestingTerms(grant))

export function computeVestingState(terms: VestingTerms & { asOf: Day }): VestingState {
  const shares = wholeNumber(terms.sharesGranted)
  const cliff = terms.earned ? 0 : monthsOf(terms.cliffMonths)
  const span = spanOf(terms)
  if (!span || shares === 0) {
    return {
      vestedShares: 0,
      unvestedShares: shares,
      progressPct: 0,
      cliffPassed: cliff === 0 || shares === 0,
      fullyVested: false,
    }
  }
  const left = readDay(terms.leftOn)
  const day = left && left < terms.asOf ? left : terms.asOf
  const vested = vestAll(terms).filter((event) => event.vestDate <= day)
  const vestedShares = sum(vested.map((event) => event.shares))
  const fullyVested = vestedShares === shares
  const cliffDate = cliff > 0 && span.months > 0 ? addMonths(span.start, cliff) : undefined
  const passed =
    day > span.start ? daysBetween(span.start, day) / daysBetween(span.start, span.end) : 0
  return {
    vestedShares,
    unvestedShares: shares - vestedShares,
    progressPct: fullyVested ? 100 : clamp(passed * 100, 0, 100),
    cliffPassed: fullyVested || (day >= span.start && (!cliffDate || day >= cliffDate)),
    cliffDate,
    fullyVested,
  }
}

/** Where a grant stands on a day. Of a closed grant only the exercised shares are left. */
export function grantVesting(grant: Grant, asOf: Day): VestingState {
  const state = computeVestingState({ ...vestingTerms(grant), asOf })
  if (!isClosed(grant)) return state
  const vestedShares = wholeNumber(grant.shares_exercised)
  return { ...state, vestedShares, unvestedShares: 0, fullyVested: false }
}

export function nextVestEvent(grant: Grant, today: Day): NextVest | undefined {
  if (!isVesting(grant) || grant.archived_at) return undefined
  const next = vestAll(vestingTerms(grant)).find(
    (event) => event.vestDate > today && event.shares > 0,
  )
  return next && { date: next.vestDate, shares: next.shares }
}

/** The next day on which any of the grants vests, with all that vests on it. */
export function nextVestOf(
  grants: Grant[],
  today: Day,
): (NextVest & { grants: number }) | undefined {
  const next = grants.flatMap((grant) => nextVestEvent(grant, today) ?? [])
  const date = next.map((event) => event.date).sort()[0]
  if (!date) return undefined
  const same = next.filter((event) => event.date === date)
  return { date, shares: sum(same.map((event) => event.shares)), grants: same.length }
}
