/*
 * Counts the activities by week and draws one small bar per week beside the total. Bars are scaled
 * to the busiest week, so they compare weeks of one strip and not one strip with another.
 */
import { useMemo } from 'react'
import { counted, writeFigure } from '#core/ui/notation.ts'
import type { Activity } from '#lib/deals/deal.ts'
import { countByWeek } from '#lib/deals/weeks.ts'
import { sum } from '#lib/number.ts'

/** How busy the last weeks were with customers. */
export function ActivityStrip({ activities }: { activities: readonly Activity[] }) {
  const weeks = useMemo(() => countByWeek(activities, Date.now()), [activities])
  // With no activity in any week the strip is left out, which also keeps the height below from
  // dividing by zero.
  const most = Math.max(...weeks)
  if (most === 0) return null
  const total = sum(weeks)
  // If the busiest week has 8, a week with 2 is 25% high, and an empty one still gets 6% so that
  // its place shows. Bars run from the oldest: of twelve, the first is titled 12 weeks ago and the
  // last 1 week ago.
  return (
    <div className="flex items-end gap-3 text-muted-foreground text-xs">
      <span>
        {writeFigure(total)} {total === 1 ? 'activity' : 'activities'} done in twelve weeks
      </span>
      <span aria-hidden className="flex h-6 items-end gap-0.5">
        {weeks.map((count, at) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a week is its place
            key={at}
            title={`${counted(weeks.length - at, 'week')} ago: ${count}`}
            className="w-3 rounded-t-xs bg-primary/50"
            style={{ height: `${Math.max(6, (count / most) * 100)}%` }}
          />
        ))}
      </span>
    </div>
  )
}
