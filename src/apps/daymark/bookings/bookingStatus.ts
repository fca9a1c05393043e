/*
 * Turns a booking's stored status into a label and a tone, and tells whether it can still be acted
 * on. `standingOf` judges the past by calendar day, `isOpen` by the exact end.
 */
import type { Tone } from '#core/ui/Badge.tsx'
import { dayOf } from '#lib/day.ts'

export const bookingStatuses: Record<string, { label: string; tone: Tone }> = {
  pending: { label: 'Awaiting your answer', tone: 'warning' },
  confirmed: { label: 'Confirmed', tone: 'success' },
  cancelled: { label: 'Cancelled', tone: 'destructive' },
  rejected: { label: 'Declined', tone: 'neutral' },
  expired: { label: 'Lapsed', tone: 'neutral' },
  no_show: { label: 'No-show', tone: 'warning' },
}

interface Standing {
  status: string
  starts_at: string
}

/** How a booking stands now: one that was confirmed on an earlier day has taken place. */
export function standingOf({ status, starts_at }: Standing, now = new Date()) {
  // A confirmed booking that began at 9:00 still reads "Confirmed" at 17:00 and turns "Completed"
  // the next day.
  const isToday = dayOf(new Date(starts_at)) === dayOf(now)
  const isPast = !isToday && Date.parse(starts_at) <= now.getTime()
  // A status without an entry is shown under its own raw name.
  const known = bookingStatuses[status] ?? { label: status, tone: 'neutral' as const }
  return {
    ...(isPast && status === 'confirmed'
      ? { label: 'Completed', tone: 'neutral' as const }
      : known),
    isToday: isToday && status === 'confirmed',
  }
}

export const isOpen = ({ status, ends_at }: { status: string; ends_at: string }): boolean =>
  ['pending', 'confirmed'].includes(status) && Date.parse(ends_at) > Date.now()
