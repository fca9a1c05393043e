import { occurrencesBetween } from '#lib/booking/occurrences.ts'
import { isObject, readNumber, readObject, readText } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import {
  type BookingEvent,
  type BookingFacts,
  bookingLetter,
  type Reader,
  readersOf,
} from '../booking/bookingLetters.ts'
import { readCalendar } from '../booking/busyTimes.ts'
import { makesLinks, makeVideoLink } from '../booking/videoLink.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { countLetter } from '../mail/countLetter.ts'
import type { DueHandlers } from './handlers.ts'

/** A booking as it is now, unless something newer is said about it than what this work was to tell. One that is gone is told of by what was kept. */
async function factsFor(payload: unknown, host: FunctionHost) {
  const { booking_id, sequence, facts: kept } = readObject(payload)
  if (isObject(kept)) return kept as unknown as BookingFacts
  const facts = dataOf(
    await asService(host).rpc('booking_to_mail', { p_id: readText(booking_id, '') }),
  ) as unknown as BookingFacts | null
  return facts && facts.sequence === readNumber(sequence, -1) ? facts : undefined
}

/** Plans a letter for each of its readers, so that a try that fails halfway writes to nobody twice. */
async function tellOfBooking(payload: unknown, host: FunctionHost): Promise<void> {
  const { event: named, by_guest } = readObject(payload)
  const event = readText(named, '') as BookingEvent
  const facts = await factsFor(payload, host)
  if (!facts) return
  if (event === 'followup' ? facts.status !== 'confirmed' : Date.parse(facts.ends_at) < Date.now())
    return
  if (
    event === 'reminder' &&
    (facts.status !== 'confirmed' || Date.parse(facts.starts_at) < Date.now())
  )
    return
  const db = asService(host)
  if (
    facts.status === 'confirmed' &&
    !facts.meeting_url &&
    facts.host_user_id &&
    makesLinks(facts.location_type)
  ) {
    try {
      const link = await makeVideoLink(host, facts.host_user_id, facts.location_type, facts)
      if (link) dataOf(await db.rpc('note_meeting_url', { p_id: facts.id, p_url: link }))
    } catch (error) {
      // The meeting stands, and its host can send a link.
      console.error('A video link could not be made:', error)
    }
  }
  for (const { reader, email } of readersOf(facts, event, by_guest === true)) {
    dataOf(
      await db.rpc('schedule_work', {
        p_kind: 'daymark-letter',
        p_payload: { ...readObject(payload), reader, email } as never,
        p_occasion: `${event} ${facts.id} ${facts.sequence} ${email}`,
      }),
    )
  }
}

async function sendBookingLetter(payload: unknown, host: FunctionHost): Promise<void> {
  const { event, reader, email, by_guest } = readObject(payload)
  const facts = await factsFor(payload, host)
  if (!facts) return
  const to = readText(email, '')
  await countLetter(host, { to, workspaceId: facts.workspace_id, about: `booking ${facts.id}` })
  await host.sendMail(
    bookingLetter(host, facts, event as BookingEvent, {
      reader: reader as Reader,
      email: to,
      isByGuest: by_guest === true,
    }),
  )
}

const look = 36 * 3_600_000

async function* meetingsToRemind(db: Client) {
  for (let last: string | undefined; ; ) {
    const meetings = dataOf(await db.rpc('meetings_to_remind', last ? { p_after: last } : {}))
    yield* meetings
    last = meetings.at(-1)?.id
    if (!last) return
  }
}

/** Reminds people of meetings that come near, and says when the next one does. */
async function remind(_: unknown, host: FunctionHost): Promise<void> {
  const db = asService(host)
  const now = Date.now()
  let next = now + look
  for await (const meeting of meetingsToRemind(db)) {
    const before = (meeting.reminder_minutes ?? 0) * 60_000
    for (const { starts_at } of occurrencesBetween(meeting, now, now + look + before)) {
      const start = Date.parse(starts_at)
      if (start <= now || (meeting.reminded_until && start <= Date.parse(meeting.reminded_until)))
        continue
      if (start - before > now) {
        next = Math.min(next, start - before)
        break
      }
      const minutes = Math.round((start - now) / 60_000)
      const when =
        minutes < 90 ? `In ${plural(minutes, 'minute')}` : `In ${Math.round(minutes / 60)} hours`
      dataOf(
        await db.rpc('remind_of_meeting', {
          p_id: meeting.id,
          p_starts_at: starts_at,
          p_when: when,
        }),
      )
    }
  }
  dataOf(await db.rpc('plan_reminders', { p_at: new Date(next).toISOString() }))
}

export const daymarkHandlers: DueHandlers = {
  'daymark-letters': tellOfBooking,
  'daymark-letter': sendBookingLetter,
  'daymark-lapse': async (payload, host) => {
    const { booking_id, sequence } = readObject(payload)
    dataOf(
      await asService(host).rpc('lapse_booking', {
        p_id: readText(booking_id, ''),
        p_sequence: readNumber(sequence, -1),
      }),
    )
  },
  'daymark-busy': async (_, host) => {
    const connections = dataOf(
      await asService(host)
        .from('daymark_connections')
        .select('id, user_id, provider, account_id')
        .match({ has_calendar: true, sync_enabled: true })
        // By the last try: those that no longer answer would stand before all others for ever.
        .order('tried_at', { nullsFirst: true })
        .limit(500),
    )
    // Side by side and not for long: all other work waits for the last of them, and some never answer.
    const end = Date.now() + 30_000
    const readOn = async () => {
      while (connections.length > 0 && Date.now() < end)
        await readCalendar(host, connections.shift()!)
    }
    await Promise.all(Array.from({ length: 10 }, readOn))
  },
  'meeting-reminders': remind,
}
