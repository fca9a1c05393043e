/*
 * Sorts investors into six buckets of seven days, counted back from `now`, and raises the counters
 * that belong to each one's present stage. It reads no history of stage changes: an investor shows
 * up only in the bucket of the last contact, and moves to another one when that date changes.
 */
import type { FundraiseInvestor, StageId } from '#lib/fundraising/records.ts'
import { daysSince } from '../daysSince.ts'

/**
 * Source of the Counter type, so a new counter starts here and then needs a zero in the bucket
 * below.
 */
const counters = ['meetings', 'outreach', 'advanced', 'committed', 'wired', 'newInvestors'] as const
type Counter = (typeof counters)[number]

export type WeekBucket = { label: string } & Record<Counter, number>

/**
 * A partner meeting feeds two counters, so one such investor adds 2 to a sum over meetings and
 * advanced.
 */
const feeds: Record<StageId, readonly Counter[]> = {
  identified: ['newInvestors'],
  researched: ['newInvestors'],
  outreach_sent: ['outreach'],
  first_meeting: ['meetings'],
  partner_meeting: ['meetings', 'advanced'],
  due_diligence: ['advanced'],
  term_sheet: ['advanced'],
  committed: ['committed'],
  wired: ['wired'],
}

/** What moved in each of the last six weeks, the present one last. Each investor counts in the week of the last contact. */
export function computeWeeklyMomentum(
  investors: readonly Pick<FundraiseInvestor, 'stage' | 'lastContactDate'>[],
  now = new Date(),
): WeekBucket[] {
  // Newest first while counting, so that the index equals the number of weeks gone by. The reverse
  // at the end gives callers the oldest first.
  const weeks = ['This Week', 'Last Week', '2w ago', '3w ago', '4w ago', '5w ago'].map(
    (label): WeekBucket => ({
      label,
      meetings: 0,
      outreach: 0,
      advanced: 0,
      committed: 0,
      wired: 0,
      newInvestors: 0,
    }),
  )
  for (const { stage, lastContactDate } of investors) {
    if (!lastContactDate) continue
    // Day 6 gives week 0 and day 7 gives week 1. A date in the future would be negative and is
    // held at 0.
    const week = Math.max(0, Math.floor(daysSince(lastContactDate, now) / 7))
    // Anything older lands in the last bucket, so "5w ago" also holds a contact of 90 days ago
    // (week 12).
    const bucket = weeks[Math.min(week, 5)]!
    // An unknown stage raises no counter.
    for (const counter of feeds[stage as StageId] ?? []) bucket[counter]++
  }
  return weeks.reverse()
}
