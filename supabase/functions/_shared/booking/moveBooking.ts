import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { readType, takeTime } from './takeTime.ts'

/** Moves a booking to another hour of the same hosts. It keeps its length, and its guest's link. */
export async function moveBooking(
  host: FunctionHost,
  id: string,
  start: number,
  isByGuest: boolean,
): Promise<void> {
  const db = asService(host)
  const booking = dataOf(
    await db
      .from('bookings')
      .select('id, meeting_type_id, host_ids, starts_at, ends_at')
      .eq('id', id)
      .single(),
  )
  if (!booking.meeting_type_id) {
    throw new Refusal(
      409,
      'ended',
      'This can’t be booked any more. Please agree on another time yourselves.',
    )
  }
  const length = Date.parse(booking.ends_at) - Date.parse(booking.starts_at)
  // Sent twice: the hour is taken, by this very booking.
  if (Date.parse(booking.starts_at) === start) return
  await takeTime(
    host,
    await readType(host, booking.meeting_type_id),
    { start, minutes: length / 60_000, moved: { id, hosts: booking.host_ids, isByGuest } },
    ({ versions }) =>
      db.rpc('move_booking', {
        p_id: id,
        p_starts_at: new Date(start).toISOString(),
        p_ends_at: new Date(start + length).toISOString(),
        p_versions: versions,
        p_by_guest: isByGuest,
      }),
  )
}
