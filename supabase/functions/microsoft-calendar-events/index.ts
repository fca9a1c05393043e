import { readObject, readText } from '#lib/read.ts'
import { microsoftEvents } from '../_shared/booking/busyTimes.ts'
import { askedEvents, stretch } from '../_shared/booking/listEvents.ts'
import { withoutHosted } from '../_shared/booking/withoutHosted.ts'
import type { FunctionHost } from '../_shared/host.ts'
import { reply } from '../_shared/reply.ts'

export const body = stretch

const select =
  'id,iCalUId,isCancelled,subject,body,location,start,end,isAllDay,categories,onlineMeeting'

/** Events of the caller's own calendar at Microsoft. Their own bookings that came there by mail are known already. */
export default async function events(request: Request, host: FunctionHost) {
  const { connection, from, until } = await askedEvents(request, host, 'microsoft')
  const found = await microsoftEvents(host, connection, from, until, select)
  const others = await withoutHosted(host, connection.user_id, found, 'iCalUId')
  return reply({
    events: others.map((event) => {
      const isAllDay = event.isAllDay === true
      const momentOf = (side: unknown) => {
        const text = readText(readObject(side).dateTime, '')
        return isAllDay ? text.slice(0, 10) : `${text.replace(/Z$/, '')}Z`
      }
      return {
        id: event.id,
        isCancelled: event.isCancelled === true,
        subject: event.subject,
        body: readText(readObject(event.body).content, ''),
        location: readText(readObject(event.location).displayName, ''),
        start: momentOf(event.start),
        end: momentOf(event.end),
        isAllDay,
        categories: event.categories,
        onlineMeetingUrl: readText(readObject(event.onlineMeeting).joinUrl, ''),
      }
    }),
  })
}
