/*
 * Offers the free times of a chosen day and moves the booking to the one that is pressed. The day
 * is part of the query key, so choosing another reads its times. Success closes the dialog; a
 * failure keeps it open with the message and reads the times again.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Button } from '#core/ui/Button.tsx'
import { Calendar } from '#core/ui/Calendar.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { OfferedTime } from '#lib/booking/freeTimes.ts'
import { type Day, dayOf, localToday } from '#lib/day.ts'
import { type Booking, moveBooking } from '../records/bookings.ts'
import { deviceZone } from '../records/ownHours.ts'

/** The free times of one day, for a booking that is to move. */
const daySlots = ({ id, meeting_type_id, host_user_id }: Booking, day: Day) =>
  tableQuery({
    key: ['day-slots', id, day],
    tables: ['bookings', 'daymark_hours', 'daymark_out_of_office'],
    enabled: Boolean(meeting_type_id && host_user_id),
    staleTime: 0,
    // Asks for a single day as both ends of the range and takes only that day's entry, so a day
    // without one counts as having nothing free. The time zone goes along because a date alone
    // does not fix which hours it covers.
    read: async (signal): Promise<OfferedTime[]> => {
      // `enabled` asks for both the host and the meeting type, so the fallbacks here only satisfy
      // the types.
      const asked = {
        userId: host_user_id ?? '',
        meetingTypeId: meeting_type_id ?? '',
        dateFrom: day,
        dateTo: day,
        timezone: deviceZone(),
        bookingId: id,
      }
      return (await callFunction('daymark-availability', asked, signal)).slots[day] ?? []
    },
  })

/** Lets a host choose another free time for a booking. */
export function MoveDialog({ booking, onClose }: { booking: Booking; onClose: () => void }) {
  const { time, inWords } = useNotation()
  // Worked out once, when the dialog opens. A booking that has already begun starts at today, as
  // the calendar's `min` rules out earlier days; a later one starts at its own day.
  const [day, setDay] = useState<Day>(() => {
    const isPast = Date.parse(booking.starts_at) < Date.now()
    return isPast ? localToday() : dayOf(new Date(booking.starts_at))
  })
  const [failure, setFailure] = useState<string>()
  const slots = useQuery(daySlots(booking, day))
  const move = async (startsAt: string) => {
    setFailure(undefined)
    try {
      await moveBooking(booking.id, startsAt)
      onClose()
    } catch (error) {
      // The time may have been taken since the list was read, so the list is fetched anew while
      // the message stays until the next try.
      setFailure((error as Error).message)
      void slots.refetch()
    }
  }
  // The heading adds noon to the day, because JavaScript reads a bare date as midnight UTC, which
  // is still the day before in zones west of it.
  return (
    <Dialog
      open
      size="lg"
      onOpenChange={onClose}
      title={`Move the meeting with ${booking.guest_name}`}
      description="They get a letter that moves it in their calendar, too."
    >
      <DialogBody className="grid grid-cols-1 gap-6 sm:grid-cols-[auto_1fr]">
        <Calendar value={day} min={localToday()} onSelect={setDay} />
        <div className="flex min-w-0 flex-col gap-3">
          <p className="font-medium">
            {inWords(`${day}T12:00:00`, { weekday: 'long', day: 'numeric', month: 'long' })}
          </p>
          {failure && <Notice tone="destructive">{failure}</Notice>}
          <QueryView
            query={slots}
            failure="The free times could not be worked out."
            isEmpty={(times) => times.length === 0}
            empty={<p className="text-muted-foreground">Nothing is free on this day.</p>}
          >
            {(times) => (
              <div className="grid max-h-72 grid-cols-3 gap-2 overflow-y-auto">
                {times.map(({ startsAtUtc }) => (
                  <Button key={startsAtUtc} variant="outline" onClick={() => move(startsAtUtc)}>
                    {time(startsAtUtc)}
                  </Button>
                ))}
              </div>
            )}
          </QueryView>
        </div>
      </DialogBody>
    </Dialog>
  )
}
