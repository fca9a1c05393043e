import { googleEvents } from '../_shared/booking/busyTimes.ts'
import { askedEvents, stretch } from '../_shared/booking/listEvents.ts'
import { withoutHosted } from '../_shared/booking/withoutHosted.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { reply } from '../_shared/reply.ts'

export const body = stretch

const fields =
  'id,iCalUID,status,summary,description,location,start,end,colorId,conferenceData(entryPoints(entryPointType,uri)),hangoutLink'

/** Events of the caller's own calendar at Google. Their own bookings that came there by mail are known already. */
export default async function events(request: Request, host: FunctionHost) {
  const { connection, from, until } = await askedEvents(request, host, 'google')
  const found = await googleEvents(host, connection, from, until, fields)
  return reply({ events: await withoutHosted(host, connection.user_id, found, 'iCalUID') })
}
