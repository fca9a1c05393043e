/*
 * Copies the busy hours of connected Google and Microsoft calendars into the database, as bare
 * pairs of start and end. `readCalendar` handles one connection: it learns how far ahead to look,
 * fetches through `busyAt`, and hands the times or the failure to `note_busy_times`.
 * `askCalendars` does this for several people at once, leaving out what was read within the last
 * half minute and waiting four seconds at most. The two readers of events take the wanted fields
 * from their caller.
 */
import { addDays, dayOf } from '#lib/day.ts'
import { isObject, type JsonObject, readList, readNumber, readObject, readText } from '#lib/read.ts'
import { startOfDayIn } from '#lib/zone.ts'
import { openAccount } from '../accounts/signIn.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { outgoingFetch } from '../outgoing/outgoingFetch.ts'
import { openGraph } from '../outlook/graph.ts'
import { Refusal } from '../reply.ts'
import { reasonOf } from '../steps/runSteps.ts'
import { withoutHosted } from './withoutHosted.ts'

/**
 * `account_id` opens the account at the provider, `user_id` says whose zone and reach apply.
 * `busyAt` reads any provider but `google` as Microsoft.
 */
export interface Connection {
  id: string
  user_id: string
  provider: string
  account_id: string
}

const googleServer = (host: FunctionHost) =>
  host.env('GOOGLE_API_SERVER') || 'https://www.googleapis.com'

/** Events of somebody's main calendar at Google. `fields` names what of them is asked for. */
export async function googleEvents(
  host: FunctionHost,
  { account_id }: Pick<Connection, 'account_id'>,
  from: number,
  until: number,
  fields: string,
): Promise<JsonObject[]> {
  const key = await openAccount(host, account_id)
  const events: JsonObject[] = []
  // The limit is looked at between pages, so the last page may carry the list past it: 4000 events
  // and 2500 more make 6500.
  for (let page = ''; events.length < 5000; ) {
    // `singleEvents` spells out recurring events one by one, and Google sorts by start time only
    // with it. `kind` is asked for because the check below needs it to know an answer without
    // items as Google's.
    const query = new URLSearchParams({
      timeMin: new Date(from).toISOString(),
      timeMax: new Date(until).toISOString(),
      singleEvents: 'true',
      orderBy: 'startTime',
      maxResults: '2500',
      fields: `kind,nextPageToken,items(${fields})`,
      ...(page && { pageToken: page }),
    })
    const response = await outgoingFetch(
      host,
      `${googleServer(host)}/calendar/v3/calendars/primary/events?${query}`,
      { headers: { authorization: `Bearer ${key}`, accept: 'application/json' } },
    )
    // A body that isn't JSON doesn't throw here, so the status is still looked at first.
    const answer = readObject(await response.json().catch(() => undefined))
    if (!response.ok) {
      const reason = readText(readObject(answer.error).message, '')
      throw new Refusal(502, 'provider_failed', reason || `Google answered ${response.status}.`)
    }
    // Something on the way answered instead: that isn't an empty calendar.
    if (!Array.isArray(answer.items) && !answer.kind)
      throw new Refusal(502, 'provider_failed', 'Google’s answer can’t be read.')
    events.push(...readList(answer.items).filter(isObject))
    page = readText(answer.nextPageToken, '')
    if (!page) break
  }
  return events
}

/** The same of one at Microsoft. Its times are those of UTC. */
export async function microsoftEvents(
  host: FunctionHost,
  { account_id }: Pick<Connection, 'account_id'>,
  from: number,
  until: number,
  select: string,
): Promise<JsonObject[]> {
  // The calendar view, unlike the plain list of events, holds each occurrence of a recurring event
  // within the stretch.
  const query = new URLSearchParams({
    startDateTime: new Date(from).toISOString(),
    endDateTime: new Date(until).toISOString(),
    $select: select,
    $orderby: 'start/dateTime',
    $top: '500',
  })
  return openGraph(host, await openAccount(host, account_id)).list(`me/calendarView?${query}`)
}

/**
 * Milliseconds since 1970. A time `Date.parse` can't read is NaN here; `readCalendar` drops such
 * pairs, as no comparison with NaN holds.
 */
type Busy = [start: number, end: number]

/** When somebody is busy. What with is never asked. */
async function busyAt(
  host: FunctionHost,
  connection: Connection,
  zone: string,
  from: number,
  until: number,
): Promise<Busy[]> {
  /** A whole day is one of their own zone. */
  const dayAt = (day: string) => startOfDayIn(zone, day.slice(0, 10))
  if (connection.provider === 'google') {
    // The uid is there for `withoutHosted`: without it, a booking that came back as an event would
    // stand in the way of its own move.
    const fields = 'iCalUID,status,transparency,start,end,attendees(self,responseStatus)'
    const events = await googleEvents(host, connection, from, until, fields)
    const others = await withoutHosted(host, connection.user_id, events, 'iCalUID')
    return others.flatMap((event): Busy[] => {
      const declined = readList(event.attendees)
        .map(readObject)
        .some(({ self, responseStatus }) => self === true && responseStatus === 'declined')
      // Only this person's own refusal frees the hour, not that of another attendee.
      const isFree =
        event.status === 'cancelled' || event.transparency === 'transparent' || declined
      if (isFree) return []
      // A whole-day event has `date` instead of `dateTime`, and its end is the day after its last:
      // one on 6 April runs from `2027-04-06` to `2027-04-07`, midnight to midnight in the host's
      // zone.
      const [start, end] = [readObject(event.start), readObject(event.end)].map(
        ({ dateTime, date }) => (dateTime ? Date.parse(String(dateTime)) : dayAt(String(date))),
      )
      return [[start!, end!]]
    })
  }
  const events = await microsoftEvents(
    host,
    connection,
    from,
    until,
    'iCalUId,start,end,showAs,isCancelled,isAllDay',
  )
  const others = await withoutHosted(host, connection.user_id, events, 'iCalUId')
  return others.flatMap((event): Busy[] => {
    // Any other `showAs` counts as busy, `tentative` and `oof` among them.
    const isFree =
      event.isCancelled === true || event.showAs === 'free' || event.showAs === 'workingElsewhere'
    if (isFree) return []
    // These times come without an offset, and `Date.parse` would take them for the machine's local
    // time. A `Z` already there is taken off first, so that there is never a second one.
    const [start, end] = [event.start, event.end].map((side) => {
      const text = readText(readObject(side).dateTime, '')
      return event.isAllDay === true ? dayAt(text) : Date.parse(`${text.replace(/Z$/, '')}Z`)
    })
    return [[start!, end!]]
  })
}

/** Reads a calendar elsewhere anew. Without an answer, what is known of it holds. */
export async function readCalendar(host: FunctionHost, connection: Connection): Promise<void> {
  const db = asService(host)
  const { zone, days } = readObject(
    dataOf(await db.rpc('calendar_reach', { p_user_id: connection.user_id })),
  )
  // Begins a day early, so that what is still today further west is covered too.
  const today = Date.parse(`${addDays(dayOf(new Date()), -1)}T00:00:00Z`)
  let times: Busy[] = []
  let failure: string | undefined
  try {
    times = await busyAt(
      host,
      connection,
      readText(zone, 'UTC'),
      today,
      today + readNumber(days, 120) * 86_400_000,
    )
  } catch (error) {
    failure = reasonOf(error)
  }
  // Called after a failure as well: `p_error` then tells the empty list from that of a calendar
  // without events.
  dataOf(
    await db.rpc('note_busy_times', {
      p_connection_id: connection.id,
      p_times: times.filter(([start, end]) => end > start),
      ...(failure && { p_error: failure }),
    }),
  )
}

/** For so long, what a calendar has said counts as its answer. */
const freshFor = 30_000

/** Asks the calendars of some people once more before an hour of theirs is given away, and waits only a moment for them. */
export async function askCalendars(host: FunctionHost, users: readonly string[]) {
  const stale = new Date(Date.now() - freshFor).toISOString()
  const connections = dataOf(
    await asService(host)
      .from('daymark_connections')
      .select('id, user_id, provider, account_id, read_at')
      .in('user_id', [...users])
      .match({ has_calendar: true, sync_enabled: true })
      .or(`read_at.is.null,read_at.lt.${stale}`),
  )
  if (connections.length === 0) return
  const asked = Promise.all(connections.map((connection) => readCalendar(host, connection)))
  // Gets the whole reading, not the race below, so calendars slower than the four seconds aren't
  // given up.
  host.finishLater(asked)
  let timer: NodeJS.Timeout | undefined
  const enough = new Promise<void>((done) => {
    timer = setTimeout(done, 4000)
  })
  // A reading that fails doesn't stop the booking, which then goes by the times already stored.
  await Promise.race([asked.catch(() => undefined), enough])
  clearTimeout(timer)
}
