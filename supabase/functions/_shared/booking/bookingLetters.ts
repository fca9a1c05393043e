/*
 * Turns something that happened to a booking into mail: first who hears of it, then one letter for
 * each reader. The facts are handed in, so nothing is looked up or sent here. `readersOf` gives
 * addresses, each with the part its owner plays; `bookingLetter` takes one of them together with
 * the same facts and event, and puts together heading, paragraphs, button and, for a booking that
 * stands in calendars, an attached calendar file. Whether the reader is guest, attendee or host
 * decides the wording, the time zone and the links.
 */
import { Buffer } from 'node:buffer'
import { bookingUid, calendarFile } from '#lib/booking/calendarFile.ts'
import { writeMeetingTime } from '#lib/booking/meetingTime.ts'
import { isPlaceOpen, placeForGuest } from '#lib/booking/places.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import type { Mail } from '../mail/mail.ts'

/**
 * The order of `hosts` matters: the first is named in headings, organizes the calendar file and
 * gets the replies, while the others are listed as attendees. `preferences` switches letters on
 * and off by name and also holds `followup_message`.
 */
export interface BookingFacts {
  id: string
  workspace_id: string
  title: string
  status: string
  /** Whether it stands in people's calendars: since it was confirmed, also while another time is asked for. */
  was_confirmed: boolean
  /**
   * Goes into the calendar file beside a uid made from `id`. By these two a calendar tells a newer
   * version of an event from an older one.
   */
  sequence: number
  starts_at: string
  ends_at: string
  guest_name: string
  guest_email: string
  guest_timezone: string | null
  guest_notes: string | null
  answers: { label: string; answer: string }[]
  additional_attendees: { name?: string; email: string }[] | null
  location_type: string
  location: string
  meeting_url: string | null
  cancellation_reason: string | null
  token: string
  /** Where its guest books anew. */
  again: string | null
  host_user_id: string | null
  preferences: Record<string, unknown> | null
  /**
   * Whether the guest is written to at all. `wants` does the same for each host; additional
   * attendees have no such switch.
   */
  guest_wants: boolean
  look: {
    logo_url: string | null
    primary_color: string | null
    footer_text: string | null
    hide_powered_by: boolean
  } | null
  hosts: { id: string; name: string; email: string; timezone: string; wants: boolean }[]
}

/**
 * Each of these needs an entry in `choices`. In `files` one may be missing, and then its letter
 * carries no calendar file.
 */
export type BookingEvent =
  | 'requested'
  | 'created'
  | 'rescheduled'
  | 'cancelled'
  | 'rejected'
  | 'expired'
  | 'handed_on'
  | 'reminder'
  | 'followup'

/** The choice among a host's notifications that a letter hangs on, with what holds until they choose. */
const choices: Record<BookingEvent, [name: string, usual: boolean]> = {
  requested: ['email_confirmation', true],
  created: ['email_confirmation', true],
  rescheduled: ['email_reschedule', true],
  handed_on: ['email_reschedule', true],
  cancelled: ['email_cancellation', true],
  rejected: ['email_cancellation', true],
  expired: ['email_cancellation', true],
  reminder: ['email_reminder', true],
  followup: ['email_followup', false],
}

/**
 * An attendee comes along with the guest. They are written to only about bookings that were
 * confirmed, and their letters have no button.
 */
export type Reader = 'guest' | 'attendee' | 'host'

/** Who gets a letter about this. */
export function readersOf(
  facts: BookingFacts,
  event: BookingEvent,
  isByGuest: boolean,
): { reader: Reader; email: string }[] {
  // A missing or null preference falls back to the usual answer; any other value than `true`
  // silences the letter for everybody, the guest included. So a follow-up goes out only where
  // `email_followup` is true.
  const [name, usual] = choices[event]
  if ((facts.preferences?.[name] ?? usual) !== true) return []
  const hosts = facts.hosts.filter(({ wants }) => wants)
  // A host who did it themselves knows, but their calendar and their colleagues don't.
  const toHosts =
    ['requested', 'created', 'reminder', 'expired', 'handed_on'].includes(event) ||
    isByGuest ||
    (facts.was_confirmed && event !== 'followup')
  // Example: a host cancels a confirmed booking, so guest, attendees and hosts are told. Had it
  // been a mere request, `was_confirmed` and `toHosts` would both be false, and the guest alone
  // would hear of it.
  return [
    ...(facts.guest_wants ? [{ reader: 'guest' as const, email: facts.guest_email }] : []),
    ...(facts.was_confirmed && event !== 'followup'
      ? (facts.additional_attendees ?? []).map(({ email }) => ({
          reader: 'attendee' as const,
          email,
        }))
      : []),
    ...(toHosts ? hosts.map(({ email }) => ({ reader: 'host' as const, email })) : []),
  ]
}

/**
 * Serves as heading and subject alike. A host reads the guest's name as the other side, everybody
 * else that of the first host.
 */
function headingOf(event: BookingEvent, reader: Reader, facts: BookingFacts): string {
  const { title, guest_name: guest, hosts, status } = facts
  const host = hosts[0]?.name ?? 'your host'
  const other = reader === 'host' ? guest : host
  switch (event) {
    case 'requested':
      return reader === 'host' ? `${guest} asks for “${title}”` : `You asked for “${title}”`
    case 'created':
      return reader === 'host' ? `${guest} booked “${title}”` : `Confirmed: ${title} with ${host}`
    // While the booking awaits an answer the new hour is only a wish, so the heading doesn't call
    // it moved.
    case 'rescheduled':
      return status === 'pending'
        ? `Another time for “${title}” is asked for`
        : `Moved: ${title} with ${other}`
    case 'handed_on':
      return `${title}: you will meet ${other}`
    case 'cancelled':
      return `Cancelled: ${title} with ${other}`
    // An attendee hears of a rejection only if the booking was confirmed before, so to them it is
    // a cancellation.
    case 'rejected':
      return reader === 'host'
        ? `Declined: ${title} with ${guest}`
        : reader === 'attendee'
          ? `Cancelled: ${title} with ${host}`
          : `${host} can’t meet you then`
    case 'expired':
      return reader === 'host'
        ? `The request of ${guest} has lapsed`
        : `${host} didn’t answer in time`
    case 'reminder':
      return `Soon: ${title} with ${other}`
    case 'followup':
      return `Thank you for meeting ${host}`
  }
}

/**
 * The events left out change nothing that stands in a calendar: a first request, a reminder and a
 * follow-up.
 */
const files: Partial<Record<BookingEvent, 'REQUEST' | 'CANCEL'>> = {
  created: 'REQUEST',
  rescheduled: 'REQUEST',
  handed_on: 'REQUEST',
  cancelled: 'CANCEL',
  rejected: 'CANCEL',
  expired: 'CANCEL',
}

/** One letter about a booking, in its reader's own time. Those who only come along don't get what moves or cancels it. */
export function bookingLetter(
  host: FunctionHost,
  facts: BookingFacts,
  event: BookingEvent,
  { reader, email, isByGuest }: { reader: Reader; email: string; isByGuest: boolean },
): Mail {
  const page = requiredEnv(host, 'PAGE_URL')
  // Undefined when there are no hosts: the letter then speaks of “your host”, has no reply address
  // for guests and attendees, and carries no file.
  const [main] = facts.hosts
  // A host's zone is found by their address, so `email` must be the one in `facts.hosts`.
  // Attendees read the guest's time, as none of their own is known.
  const zone =
    reader === 'host'
      ? (facts.hosts.find((each) => each.email === email)?.timezone ?? 'UTC')
      : (facts.guest_timezone ?? 'UTC')
  const time = writeMeetingTime(facts.starts_at, facts.ends_at, zone)
  const isOver = ['cancelled', 'rejected', 'expired', 'followup'].includes(event)
  // Hangs on the status, so a move that awaits an answer gets the same explanation as a first
  // request.
  const isAsked = facts.status === 'pending' && !isOver
  // `||` rather than `??`, so that an empty message falls back to the usual words too.
  const followup = String(
    facts.preferences?.followup_message || 'It was good to talk. Write back if anything is open.',
  )
  const guestLink = `${page}/booking/${facts.token}`
  // Entries that don't apply are false, null or empty and fall to the filter at the end; the rest
  // keep this order in the letter.
  const paragraphs = [
    event === 'followup' ? followup : time,
    !isOver &&
      (reader === 'host' && isPlaceOpen(facts)
        ? `${facts.guest_name} doesn’t know yet how to join. Answer this letter to tell them.`
        : `Where: ${placeForGuest(facts, main?.name ?? 'Your host')}`),
    isAsked &&
      reader === 'guest' &&
      'You will hear as soon as it is confirmed. The time is kept for you until then.',
    isAsked &&
      reader === 'host' &&
      'The time is kept free until you answer. Without an answer the request lapses when its time comes.',
    // A guest writes to their host. Others get no words from somebody who may have invited them unasked.
    isOver &&
      facts.cancellation_reason &&
      (reader === 'host' || !isByGuest) &&
      `“${facts.cancellation_reason}”`,
    reader === 'host' && !isOver && `${facts.guest_name}, ${facts.guest_email}`,
    ...(reader === 'host' && !isOver
      ? facts.answers.map(({ label, answer }) => `${label}: ${answer}`)
      : []),
  ].filter((line): line is string => Boolean(line))
  const heading = headingOf(event, reader, facts)
  // Only six hex digits let the look through: `#1a2b3c` passes, `#abc` or nothing doesn't, and
  // then logo and footer stay away as well.
  const color = facts.look?.primary_color ?? ''
  // Titles and names may hold line breaks, but a subject is one line: runs of blanks become a
  // single one and 200 characters are kept. The heading stays whole.
  const mail = letter({
    to: email,
    subject: heading.replace(/\s+/g, ' ').slice(0, 200),
    heading,
    paragraphs,
    button:
      reader === 'host'
        ? { label: 'Open', link: `${page}/daymark/bookings/${facts.id}` }
        : reader === 'guest' && !isOver
          ? { label: 'Move or cancel', link: guestLink }
          : reader === 'guest' && event !== 'followup' && facts.again
            ? { label: 'Choose another time', link: `${page}${facts.again}` }
            : undefined,
    note:
      reader === 'host'
        ? 'You choose under Notifications in Daymark which of these reach you.'
        : `You get this because somebody booked with this address. If it wasn’t you, ${isOver ? 'ignore it' : 'cancel it or ignore it'}.`,
    from: 'Daymark',
    ...(reader !== 'host' && { company: main?.name }),
    ...(reader !== 'host' &&
      facts.look &&
      /^#[0-9a-f]{6}$/i.test(color) && {
        look: {
          company: main?.name ?? 'Daymark',
          ...(facts.look.logo_url && { logoUrl: facts.look.logo_url }),
          color,
          fontFamily: 'Inter',
          radius: 8,
          hasBar: false,
          ...(facts.look.footer_text && { footer: facts.look.footer_text }),
        },
      }),
  })
  // `was_confirmed` decides, not the status: a confirmed booking for which another time is asked
  // still sends its file, marked as tentative by `fileOf`.
  const method = facts.was_confirmed ? files[event] : undefined
  // Replies go to the other side, which “Answer this letter” in a host's letter relies on. The
  // link to move or cancel goes only into the guest's own file, not into those of attendees or
  // hosts.
  return {
    ...mail,
    ...(reader === 'host' ? { replyTo: facts.guest_email } : main && { replyTo: main.email }),
    ...(event === 'cancelled'
      ? { event: 'booking_cancelled' as const }
      : event === 'created' && { event: 'booking_confirmed' as const }),
    ...(method &&
      main && {
        attachments: [
          {
            filename: method === 'CANCEL' ? 'cancelled.ics' : 'invite.ics',
            contentType: `text/calendar; charset=utf-8; method=${method}`,
            encoding: 'base64' as const,
            content: Buffer.from(
              fileOf(facts, main, method === 'CANCEL', reader === 'guest' ? guestLink : undefined),
            ).toString('base64'),
          },
        ],
      }),
  }
}

/**
 * Invitation and cancellation must bear the same uid, since that is how a calendar finds the event
 * to take out.
 */
const fileOf = (
  facts: BookingFacts,
  main: BookingFacts['hosts'][number],
  isCancelled: boolean,
  guestLink?: string,
) =>
  calendarFile({
    uid: bookingUid(facts.id),
    sequence: facts.sequence,
    start: Date.parse(facts.starts_at),
    end: Date.parse(facts.ends_at),
    title: `${facts.title}: ${facts.guest_name} and ${main.name}`,
    description: [facts.meeting_url, guestLink && `Move or cancel: ${guestLink}`]
      .filter(Boolean)
      .join('\n'),
    location: facts.meeting_url ?? facts.location,
    url: facts.meeting_url,
    organizer: main,
    attendees: [
      { name: facts.guest_name, email: facts.guest_email },
      ...(facts.additional_attendees ?? []),
      ...facts.hosts.slice(1),
    ],
    isCancelled,
    isTentative: facts.status === 'pending',
  })
