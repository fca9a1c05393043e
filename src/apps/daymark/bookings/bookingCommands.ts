/*
 * Builds the actions for one booking and works out from its status and the clock, at the moment of
 * the call, which are available. Accepting and both no-show commands write the new status straight
 * away, while declining, cancelling and moving hand the booking to the caller's steps.
 */
import { CalendarClock, Check, UserX, X } from 'lucide-react'
import type { Command } from '#core/ui/commands.ts'
import { type Booking, settleBookings } from '../records/bookings.ts'
import { isOpen } from './bookingStatus.ts'
import type { Ending } from './EndDialog.tsx'

export interface BookingSteps {
  move: (booking: Booking) => void
  /** Asks why before guests are told. */
  end: (ending: Ending) => void
}

/** What a host can do with a booking. */
export const bookingCommands = (booking: Booking, { move, end }: BookingSteps): Command[] => [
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
    // Does not ask for `isOpen` as accepting does, so a pending booking whose end has passed can
    // still be declined.
    run: () => end({ bookings: [booking], status: 'rejected' }),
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
    // Goes by the start, whereas `isOpen` goes by the end: at 10:20 a confirmed booking from 10:00
    // to 11:00 offers both this and "Cancel".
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
    run: () => end({ bookings: [booking], status: 'cancelled' }),
  },
]
