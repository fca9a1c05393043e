import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { dayOf } from '#lib/day.ts'
import { attendeesOf, type Booking } from '../records/bookings.ts'

const header = [
  'Event Type',
  'Duration (min)',
  'Guest Name',
  'Guest Email',
  'Date',
  'Start Time',
  'End Time',
  'Status',
  'Guest Timezone',
  'Guest Notes',
  'Meeting URL',
  'Additional Attendees',
  'Cancellation Reason',
  'Reschedule Count',
  'Series',
  'Created At',
]

const timeOf = (moment: string) => new Date(moment).toTimeString().slice(0, 5)

/** How long it takes: guests may have chosen a length, and the event type may have another one by now. */
const minutesOf = ({ starts_at, ends_at }: Booking) =>
  (Date.parse(ends_at) - Date.parse(starts_at)) / 60_000

/** Bookings as a file for spreadsheets, by the clock of this device, and as they were called when they were booked. */
export function bookingsCsv(bookings: readonly Booking[]): string {
  const rows = bookings.map((booking) => [
    booking.meeting_type ? booking.title : 'Meeting',
    booking.meeting_type ? minutesOf(booking) : '',
    booking.guest_name,
    booking.guest_email,
    dayOf(new Date(booking.starts_at)),
    timeOf(booking.starts_at),
    timeOf(booking.ends_at),
    booking.status,
    booking.guest_timezone,
    booking.guest_notes,
    booking.meeting_url,
    attendeesOf(booking)
      .map(({ name, email }) => (name ? `${name} <${email}>` : email))
      .join('; '),
    booking.cancellation_reason,
    booking.reschedule_count ?? 0,
    booking.series_id ? 'Yes' : 'No',
    `${dayOf(new Date(booking.created_at))} ${timeOf(booking.created_at)}`,
  ])
  const lines = rows.length > 0 ? `\n${writeCsv(rows, { quoteAll: true })}` : ''
  return `\uFEFF${header.join(',')}${lines}`
}

export const exportBookingsCsv = (
  bookings: readonly Booking[],
  name = `daymark-meetings-${dayOf(new Date())}.csv`,
) => saveTextFile(name, bookingsCsv(bookings))
