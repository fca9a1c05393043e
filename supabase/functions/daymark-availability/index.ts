/*
 * Finds the free times of one host for a new booking, or for one that is to move. The caller's own
 * client first shows whether they can see the event type and the booking; only then are the full
 * type and the free times read. A moving booking brings its own hosts and length, while a new one
 * follows the event type. The times come back grouped by day in the asker's zone.
 */
import { z } from 'zod'
import { timesByDay } from '#lib/booking/freeTimes.ts'
import { isZone } from '#lib/booking/meetingTime.ts'
import { addDays, daysBetween } from '#lib/day.ts'
import { startOfDayIn } from '#lib/zone.ts'
import { readFree, readType, takes } from '../_shared/booking/takeTime.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

/**
 * Dates written as year, month and day sort as text, so they can be compared directly. From 1 July
 * to 31 August are 61 days, which still passes.
 */
export const body = z
  .object({
    /** The host. */
    userId: z.uuid(),
    meetingTypeId: z.uuid(),
    dateFrom: z.iso.date(),
    dateTo: z.iso.date(),
    timezone: z.string().max(100).refine(isZone, 'This time zone isn’t known.'),
    /** A booking that is to move: it doesn't stand in its own way, keeps its length and all its hosts. */
    bookingId: z.uuid().optional(),
    minutes: z.int().optional(),
  })
  .refine(({ dateFrom, dateTo }) => dateTo >= dateFrom && daysBetween(dateFrom, dateTo) <= 62, {
    message: 'Ask for two months at most.',
  })

/** The times at which an event type can be booked with a host, by the days of whoever asks. */
export default async function availability(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const asked = await readBody(request, body)
  const { meetingTypeId, userId, timezone, bookingId } = asked
  const seen = dataOf(
    await db.from('meeting_types').select('id').eq('id', meetingTypeId).maybeSingle(),
  )
  const booking =
    bookingId &&
    dataOf(
      await db
        .from('bookings')
        .select('id, host_ids, starts_at, ends_at')
        .eq('id', bookingId)
        .maybeSingle(),
    )
  const type = seen && (await readType(host, meetingTypeId))
  // For a moving booking its own hosts count, even if the event type has others by now.
  if (
    !type ||
    (bookingId && !booking) ||
    !(booking ? booking.host_ids : type.hosts).includes(userId)
  ) {
    throw new Refusal(404, 'not_found', 'This event type can’t be booked with them.')
  }
  // From 10:00 to 10:45 are 2,700,000 milliseconds, which makes 45 minutes.
  const length = booking && (Date.parse(booking.ends_at) - Date.parse(booking.starts_at)) / 60_000
  const minutes = length || asked.minutes || type.duration_minutes
  // A moving booking keeps its length even if the event type no longer offers it.
  if (!booking && !takes(type, minutes))
    throw new Refusal(422, 'invalid', 'It doesn’t come in this length.')
  // For a new booking the type is narrowed to the host that was asked for, whatever its own mode.
  // The end is the start of the day after dateTo, so that the last day counts in full.
  const { starts } = await readFree(
    host,
    booking ? type : { ...type, scheduling_mode: 'individual', hosts: [userId] },
    {
      from: startOfDayIn(timezone, asked.dateFrom),
      until: startOfDayIn(timezone, addDays(asked.dateTo, 1)),
      minutes,
      ...(booking && { moved: { id: booking.id, hosts: booking.host_ids, isByGuest: false } }),
    },
  )
  return reply({ slots: timesByDay(starts, timezone) })
}
