import type { Day } from '#lib/day.ts'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'

type When = Pick<FundraiseActivity, 'date' | 'status' | 'details'>

/**
 * Whether a meeting is still to come: one of today is until its time has come. What became of it stays while only its words
 * change.
 */
export function meetingStatus(
  { date, time }: { date: Day; time: string },
  now: { today: Day; clock: string },
  before?: When,
): string {
  const isMoved = date !== before?.date || time !== (before.details?.time ?? '')
  if (before?.status && before.status !== 'scheduled' && !isMoved) return before.status
  if (date !== now.today) return date > now.today ? 'scheduled' : 'completed'
  const isAhead = time ? time > now.clock : before?.status === 'scheduled'
  return isAhead ? 'scheduled' : 'completed'
}
