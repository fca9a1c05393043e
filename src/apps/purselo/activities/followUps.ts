import { addDays, type Day } from '#lib/day.ts'
import { startOfDayIn } from '#lib/zone.ts'
import type { FundActivity } from '../records/records.ts'

export type FollowUpGroup = 'overdue' | 'today' | 'upcoming' | 'completed'

/**
 * All follow-ups by their urgency: the longest overdue first, of those that are done the latest. What is due today isn't
 * overdue, whatever its hour. Nobody comes back to a deal that was deleted.
 */
export function groupFollowUps(
  activities: readonly FundActivity[],
  today: Day,
  zone: string,
  dealOf: (id: string | undefined) => unknown,
) {
  const [start, end] = [startOfDayIn(zone, today), startOfDayIn(zone, addDays(today, 1))]
  const groups: Record<FollowUpGroup, FundActivity[]> = {
    overdue: [],
    today: [],
    upcoming: [],
    completed: [],
  }
  const due = activities
    .flatMap((activity) =>
      activity.followUpAt && (!activity.dealId || dealOf(activity.dealId))
        ? [{ activity, at: Date.parse(activity.followUpAt) }]
        : [],
    )
    .sort((a, b) => a.at - b.at)
  for (const { activity, at } of due) {
    const group = activity.isCompleted
      ? 'completed'
      : at < start
        ? 'overdue'
        : at < end
          ? 'today'
          : 'upcoming'
    groups[group].push(activity)
  }
  groups.completed.reverse()
  return groups
}
