/*
 * Turns the distance from today into a coloured badge: -3 reads '3d overdue', 0 reads 'Today' and
 * 2 reads 'in 2d'.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { type Day, daysBetween } from '#lib/day.ts'

/** How far off a follow-up is. */
export function DueBadge({ day, today }: { day: Day; today: Day }) {
  const days = daysBetween(today, day)
  // Days 1 and 2 stand out as primary; from 3 on the badge is neutral.
  const tone = days < 0 ? 'destructive' : days === 0 ? 'warning' : days < 3 ? 'primary' : 'neutral'
  return (
    <Badge tone={tone}>
      {days < 0 ? `${-days}d overdue` : days === 0 ? 'Today' : `in ${days}d`}
    </Badge>
  )
}
