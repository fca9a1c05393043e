/*
 * Shows where a booking stands as a row of badges. Status and start go to `standingOf` together,
 * which gives the label, the tone and whether it counts as today. The badges for a series and for
 * further attendees appear only when a series id or a count above zero is passed.
 */
import { Repeat, Users } from 'lucide-react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { standingOf } from './bookingStatus.ts'

interface BookingStatusBadgeProps {
  status: string
  startsAt: string
  seriesId?: string | null
  attendeeCount?: number
}

export function BookingStatusBadge({
  status,
  startsAt,
  seriesId,
  attendeeCount = 0,
}: BookingStatusBadgeProps) {
  const { label, tone, isToday } = standingOf({ status, starts_at: startsAt })
  return (
    <span className="inline-flex min-w-0 items-center gap-1.5">
      <StatusBadge tone={tone} isLive={isToday}>
        {label}
      </StatusBadge>
      {isToday && <Badge tone="primary">Today</Badge>}
      {seriesId && (
        <Badge tone="outline">
          <Repeat aria-hidden className="size-3" /> Recurring
        </Badge>
      )}
      {attendeeCount > 0 && (
        <Badge tone="outline">
          <Users aria-hidden className="size-3" /> +{attendeeCount}
        </Badge>
      )}
    </span>
  )
}
