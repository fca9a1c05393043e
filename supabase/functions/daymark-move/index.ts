/*
 * Checks that the caller can see the booking, then hands the move to the code that also serves
 * guests.
 */
import { z } from 'zod'
import { moveBooking } from '../_shared/booking/moveBooking.ts'
import { dataOf } from '../_shared/dataOf.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { readBody } from '../_shared/readBody.ts'
import { Refusal, reply } from '../_shared/reply.ts'
import { caller } from '../_shared/rights/caller.ts'

export const body = z.object({ bookingId: z.uuid(), startsAt: z.iso.datetime({ offset: true }) })

/** A host moves a booking to another free time. */
export default async function move(request: Request, host: FunctionHost) {
  const { db } = await caller(request, host)
  const { bookingId, startsAt } = await readBody(request, body)
  // Read through the caller's own `db`: without a row it ends in a 404 before anything moves.
  const booking = dataOf(await db.from('bookings').select('id').eq('id', bookingId).maybeSingle())
  if (!booking) throw new Refusal(404, 'not_found', 'This booking isn’t yours.')
  // `false` marks a move that isn't the guest's, whose page passes `true`.
  await moveBooking(host, booking.id, Date.parse(startsAt), false)
  return reply({ ok: true })
}
