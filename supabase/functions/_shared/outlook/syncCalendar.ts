import { randomUUID } from 'node:crypto'
import { type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { logged, type Owner, openOutlook, ownRows } from './connection.ts'
import type { Graph } from './graph.ts'
import { changedWhole } from './wholeText.ts'

/** What both sides say of a meeting. */
interface Meeting {
  title: string
  description: string
  scheduled_at: string
}

interface Conflict {
  dealwright_activity_id: string
  event_id: string
  outlook: Meeting
  dealwright: Meeting
}

/** What the database writes for one event. */
interface Change {
  event_id: string
  activity_id: string
  agreed?: Meeting
  values?: Meeting & { deal_id?: string; completed_at?: string | null }
  is_gone?: boolean
  removes?: boolean
}

const day = 86_400_000
/** Renewed with each look, so that time doesn't run out of it. */
const windowOf = (now: number) => ({ from: now - 7 * day, to: now + 60 * day })

const momentOf = (time: unknown): string => {
  const text = readText(readObject(time).dateTime, '')
  return new Date(/Z|[+-]\d\d:\d\d$/.test(text) ? text : `${text}Z`).toISOString()
}
const meetingOf = (event: JsonObject): Meeting => ({
  title: readText(event.subject, '') || 'Meeting',
  description: readText(event.bodyPreview, ''),
  scheduled_at: momentOf(event.start),
})
const hour = 3_600_000
const lengthOf = (event: JsonObject): number =>
  Date.parse(momentOf(event.end)) - Date.parse(momentOf(event.start))

const longestText = 100_000
/** A list of events tells only the first 255 letters of a text. */
const isCut = (text: string) => text.length >= 250 && text.length <= 255
const plain = (text: string) => text.replace(/\s+/g, ' ').trim()
const isSameText = (a: string, b: string): boolean => {
  const [one, other] = [plain(a), plain(b)]
  return one === other || (isCut(a) && other.startsWith(one)) || (isCut(b) && one.startsWith(other))
}
const isSameTime = (a: Meeting, b: Meeting) =>
  Date.parse(a.scheduled_at) === Date.parse(b.scheduled_at)
const same = (a: Meeting, b: Meeting) =>
  a.title === b.title && isSameText(a.description, b.description) && isSameTime(a, b)
/** The same to the last letter, for texts that are whole on both sides. */
const isEqual = (a: Meeting, b: Meeting) =>
  same(a, b) && plain(a.description) === plain(b.description)

/** Their version, but for the rest of a text of which they show the beginning. */
const takeOver = (theirs: Meeting, own: Meeting): Meeting => ({
  ...theirs,
  description: isSameText(theirs.description, own.description)
    ? own.description
    : theirs.description,
})

const emailsOf = (event: JsonObject): string[] =>
  [event.organizer, ...readList(event.attendees)]
    .map((person) => readText(readObject(readObject(person).emailAddress).address, ''))
    .flatMap((email) => email.toLowerCase() || [])
/** A change of such an event is mailed to whoever is invited. */
const hasGuests = (event: JsonObject) => readList(event.attendees).length > 0

const eventBody = ({ title, description, scheduled_at }: Meeting, length = hour) => ({
  subject: title,
  body: { contentType: 'text', content: description },
  start: { dateTime: scheduled_at.replace(/Z$|\+00:00$/, ''), timeZone: 'UTC' },
  end: {
    dateTime: new Date(Date.parse(scheduled_at) + length).toISOString().replace('Z', ''),
    timeZone: 'UTC',
  },
})

/** One event that can't be read or changed, such as a holiday, holds up none of the others. */
function skipRefused(error: unknown): undefined {
  if (!(error instanceof Refusal)) throw error
}

const placeOf = (eventId: string) => `me/events/${encodeURIComponent(eventId)}`

interface Sides {
  own: Meeting
  theirs: Meeting
  agreed: Meeting
}

/** A meeting that was changed here, with its whole text instead of the beginning. */
async function readWhole(graph: Graph, eventId: string, { own, theirs, agreed }: Sides) {
  const { body } = await graph.get(`${placeOf(eventId)}?$select=body`)
  const whole = readText(readObject(body).content, '')
  const seen = agreed.description
  return {
    theirs: { ...theirs, description: whole },
    own: { ...own, description: changedWhole(whole, seen, own.description, isCut(seen)) },
    agreed: isCut(seen) ? { ...agreed, description: whole } : agreed,
  }
}

/**
 * Writes in the calendar what was changed here, and nothing else: its meetings keep their length. Says whether it could.
 */
async function changeEvent(graph: Graph, event: JsonObject, own: Meeting, theirs: Meeting) {
  const { subject, body, start, end } = eventBody(own, lengthOf(event))
  const change = {
    ...(own.title !== theirs.title && { subject }),
    ...(plain(own.description) !== plain(theirs.description) && { body }),
    ...(!isSameTime(own, theirs) && { start, end }),
  }
  if (hasGuests(event) || Object.keys(change).length === 0) return false
  try {
    await graph.patch(placeOf(readText(event.id, '')), change)
    return true
  } catch (error) {
    return skipRefused(error) ?? false
  }
}

/**
 * Brings customers' appointments beside their deals, and own meetings into the calendar. Only events with a known
 * contact come in, and no private ones. Nobody is invited, and no event of others is changed.
 */
export const syncCalendar = (host: FunctionHost, owner: Owner) =>
  logged(host, owner, 'calendar', async () => {
    const db = asService(host)
    const { graph, address, settings, save } = await openOutlook(host, owner)
    const now = Date.now()
    const { from, to } = windowOf(now)
    const range = `startDateTime=${new Date(from).toISOString()}&endDateTime=${new Date(to).toISOString()}`
    const events = await graph.list(
      `me/calendarView?${range}&$top=100&$select=id,subject,bodyPreview,start,end,sensitivity,isCancelled,attendees,organizer`,
    )
    const known = new Set(events.map(({ id }) => id))
    const isInWindow = ({ scheduled_at }: Meeting) =>
      Date.parse(scheduled_at) >= from && Date.parse(scheduled_at) <= to
    const links = new Map(
      (await readLinks(host, owner))
        .filter(({ event_id, agreed }) => known.has(event_id) || isInWindow(agreed))
        .map((link) => [link.event_id, link]),
    )
    const held = await readActivities(
      host,
      [...links.values()].map(({ activity_id }) => activity_id),
    )
    const emails = [...new Set(events.flatMap(emailsOf))].filter((email) => email !== address)
    const people = dataOf(
      await db.rpc('dealwright_known_people', {
        p_workspace_id: owner.workspaceId,
        p_emails: emails,
      }),
    )
    const personOf = new Map(people.map((person) => [person.email, person]))

    const counts = { events_created: 0, events_updated: 0, events_skipped: 0, conflicts_found: 0 }
    const changes: Change[] = []
    const conflicts: Conflict[] = []
    const strategy = readText(settings.calendar_conflict_strategy, 'ask_me')

    for (const event of events) {
      const event_id = readText(event.id, '')
      const link = links.get(event_id)
      links.delete(event_id)
      const isPrivate = readText(event.sensitivity, 'normal') !== 'normal'
      const listed = meetingOf(event)
      if (!link) {
        const guests = emailsOf(event).flatMap((email) => personOf.get(email) ?? [])
        if (isPrivate || event.isCancelled === true || guests.length === 0) {
          counts.events_skipped += 1
          continue
        }
        const isOver = Date.parse(momentOf(event.end)) < now
        const deal_id = guests.find((guest) => guest.deal_id)?.deal_id ?? undefined
        changes.push({
          event_id,
          activity_id: randomUUID(),
          agreed: listed,
          values: { ...listed, deal_id, completed_at: isOver ? listed.scheduled_at : null },
        })
        counts.events_created += 1
        continue
      }
      const { activity_id } = link
      const activity = held.get(activity_id)
      // Deleted here: their calendar stays theirs, and it doesn't come back.
      if (!activity) continue
      const changedHere = !isEqual(activity, link.agreed)
      const sides = { own: activity, theirs: listed, agreed: link.agreed }
      const isPart = changedHere && isCut(listed.description)
      const whole = isPart ? await readWhole(graph, event_id, sides).catch(skipRefused) : sides
      if (!whole || whole.own.description.length > longestText) {
        counts.events_skipped += 1
        continue
      }
      const { own, theirs, agreed } = whole
      const changedThere = !same(theirs, agreed)
      if (event.isCancelled === true || isPrivate) {
        changes.push({ event_id, activity_id, is_gone: true, removes: !changedHere })
        counts.events_updated += 1
      } else if (changedHere ? isEqual(theirs, own) : !changedThere) {
        if (changedHere) changes.push({ event_id, activity_id, agreed: own, values: own })
      } else if (changedThere && changedHere && strategy === 'ask_me') {
        conflicts.push({
          dealwright_activity_id: activity_id,
          event_id,
          outlook: theirs,
          dealwright: own,
        })
        // Whoever decides has the whole text before them, and so has the next look.
        if (isPart) changes.push({ event_id, activity_id, agreed, values: own })
      } else if (changedThere && (!changedHere || strategy === 'outlook_wins')) {
        changes.push({ event_id, activity_id, agreed: theirs, values: takeOver(theirs, own) })
        counts.events_updated += 1
      } else if (changedHere) {
        const isWritten = await changeEvent(graph, event, own, theirs)
        if (isWritten) changes.push({ event_id, activity_id, agreed: own, values: own })
        counts[isWritten ? 'events_updated' : 'events_skipped'] += 1
      }
    }
    // Gone from the calendar, though it was to be in this window.
    for (const { event_id, activity_id, agreed } of links.values()) {
      const own = held.get(activity_id)
      changes.push({
        event_id,
        activity_id,
        is_gone: true,
        removes: own !== undefined && isEqual(own, agreed),
      })
      counts.events_updated += 1
    }
    await settle(host, owner, changes)
    counts.events_created += await pushMeetings(host, owner, graph, new Date(to).toISOString())

    counts.conflicts_found = conflicts.length
    await save({ calendar_result: { conflicts } as never })
    return { counts, conflicts }
  })

async function settle(host: FunctionHost, { userId, workspaceId }: Owner, changes: Change[]) {
  for (let start = 0; start < changes.length; start += 500) {
    dataOf(
      await asService(host).rpc('dealwright_settle_outlook', {
        p_user_id: userId,
        p_workspace_id: workspaceId,
        p_changes: changes.slice(start, start + 500) as never,
      }),
    )
  }
}

/** Every event that has its activity here. In a year there are more than the server gives at once. */
async function readLinks(host: FunctionHost, owner: Owner) {
  const links: { event_id: string; activity_id: string; agreed: Meeting }[] = []
  for (let start = 0; ; start += 1000) {
    const rows = dataOf(
      await asService(host)
        .from('dealwright_outlook_events')
        .select('event_id, activity_id, agreed')
        .match(ownRows(owner))
        .order('event_id')
        .range(start, start + 999),
    )
    links.push(...(rows as unknown as typeof links))
    if (rows.length < 1000) return links
  }
}

async function readActivities(host: FunctionHost, ids: readonly string[]) {
  const held = new Map<string, Meeting>()
  for (let start = 0; start < ids.length; start += 50) {
    const rows = dataOf(
      await asService(host)
        .from('dealwright_activities')
        .select('id, title, description, scheduled_at')
        .is('deleted_at', null)
        .in('id', ids.slice(start, start + 50)),
    )
    for (const { id, ...meeting } of rows) held.set(id, meeting)
  }
  return held
}

/** Own meetings go into the calendar, without guests. Their id there keeps a repeated call from doubling them. */
async function pushMeetings(
  host: FunctionHost,
  owner: Owner,
  graph: Graph,
  until: string,
): Promise<number> {
  const meetings = dataOf(
    await asService(host).rpc('dealwright_unsynced_meetings', {
      p_user_id: owner.userId,
      p_workspace_id: owner.workspaceId,
      p_until: until,
    }),
  )
  for (const { id, title, description, scheduled_at } of meetings) {
    const meeting = { title, description, scheduled_at }
    const made = await graph.post('me/events', { ...eventBody(meeting), transactionId: id })
    await settle(host, owner, [
      { event_id: readText(made.id, ''), activity_id: id, agreed: meeting },
    ])
  }
  return meetings.length
}

/** Ends conflicts by the side that was chosen for each. */
export async function resolveConflicts(
  host: FunctionHost,
  owner: Owner,
  chosen: readonly { dealwright_activity_id: string; winner: 'outlook' | 'dealwright' }[],
) {
  const { link, graph, save } = await openOutlook(host, owner)
  const open = readList(readObject(link.calendar_result).conflicts) as unknown as Conflict[]
  for (const { dealwright_activity_id: activity_id, winner } of chosen) {
    const conflict = open.find((each) => each.dealwright_activity_id === activity_id)
    if (!conflict) {
      throw new Refusal(409, 'conflict', 'These events have changed meanwhile. Please sync again.')
    }
    const { event_id, outlook, dealwright } = conflict
    if (winner === 'outlook') {
      const values = takeOver(outlook, dealwright)
      await settle(host, owner, [{ event_id, activity_id, agreed: outlook, values }])
      continue
    }
    const path = `${placeOf(event_id)}?$select=id,start,end,attendees`
    const event = await graph.get(path).catch(() => undefined)
    const isWritten = event?.id && (await changeEvent(graph, event, dealwright, outlook))
    // Where their calendar keeps its own version, that isn't asked about again.
    const agreed = isWritten ? dealwright : outlook
    await settle(host, owner, [{ event_id, activity_id, agreed }])
  }
  const done = new Set(chosen.map((each) => each.dealwright_activity_id))
  const conflicts = open.filter((each) => !done.has(each.dealwright_activity_id))
  await save({ calendar_result: { conflicts } as never })
  return { resolved: chosen.length, conflicts }
}
