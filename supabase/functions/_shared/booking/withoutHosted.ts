import { bookingIn } from '#lib/booking/calendarFile.ts'
import { type JsonObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

/**
 * Somebody's events without the bookings that they host: these came back from our own letters, and a booking would keep
 * itself from moving. What they have booked with another host is an event like any other.
 */
export async function withoutHosted(
  host: FunctionHost,
  userId: string,
  events: readonly JsonObject[],
  uid: 'iCalUID' | 'iCalUId',
): Promise<JsonObject[]> {
  const bookingOf = (event: JsonObject) => bookingIn(readText(event[uid], ''))
  const ids = [...new Set(events.flatMap((event) => bookingOf(event) ?? []))]
  const hosted = new Set<string>()
  for (let from = 0; from < ids.length; from += 100) {
    const rows = dataOf(
      await asService(host)
        .from('bookings')
        .select('id')
        .in('id', ids.slice(from, from + 100))
        .contains('host_ids', [userId]),
    )
    for (const { id } of rows) hosted.add(id)
  }
  return events.filter((event) => !hosted.has(bookingOf(event) ?? ''))
}
