import { CalendarClock, Check, UserX, X } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { plural } from '#lib/text.ts'
import { type Booking, settleBookings } from '../records/bookings.ts'
import { isOpen } from './bookingStatus.ts'

/** Asks first: each guest gets a letter. */
export async function cancelBookings(bookings: readonly Booking[]): Promise<void> {
  const open = bookings.filter(isOpen)
  const guests = open.length === 1 ? open[0]!.guest_name : plural(open.length, 'guest')
  const agreed = await confirm({
    title: open.length === 1 ? 'Cancel this booking?' : `Cancel ${plural(open.length, 'booking')}?`,
    description: `A letter tells ${guests}, and the time is free again.`,
    confirmLabel: open.length === 1 ? 'Cancel booking' : 'Cancel bookings',
    cancelLabel: 'Keep',
    destructive: true,
  })
  if (agreed)
    await settleBookings(
      open.map(({ id }) => id),
      'cancelled',
    )
}

/** What a host can do with a booking. */
export const bookingCommands = (booking: Booking, move: (booking: Booking) => void): Command[] => [
  {
    id: `daymark.booking.accept.${booking.id}`,
    label: 'Accept',
    icon: Check,
    available: booking.status === 'pending' && isOpen(booking),
    run: () => settleBookings([booking.id], 'confirmed'),
  },
  {
    id: `daymark.booking.decline.${booking.id}`,
    label: 'Decline',
    icon: X,
    available: booking.status === 'pending',
    run: () => settleBookings([booking.id], 'rejected'),
  },
  {
    id: `daymark.booking.move.${booking.id}`,
    label: 'Move',
    icon: CalendarClock,
    available: isOpen(booking) && booking.meeting_type_id !== null,
    run: () => move(booking),
  },
  {
    id: `daymark.booking.no-show.${booking.id}`,
    label: 'Nobody came',
    icon: UserX,
    available: booking.status === 'confirmed' && Date.parse(booking.starts_at) < Date.now(),
    run: () => settleBookings([booking.id], 'no_show'),
  },
  {
    id: `daymark.booking.came.${booking.id}`,
    label: 'They came after all',
    icon: Check,
    available: booking.status === 'no_show',
    run: () => settleBookings([booking.id], 'confirmed'),
  },
  {
    id: `daymark.booking.cancel.${booking.id}`,
    label: 'Cancel',
    icon: X,
    destructive: true,
    available: booking.status === 'confirmed' && isOpen(booking),
    run: () => cancelBookings([booking]),
  },
]
