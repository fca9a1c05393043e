/** What calendars read of a booking (RFC 5545 and 5546). */
export interface CalendarEvent {
  /** The same for as long as the booking lives, however often it moves. */
  uid: string
  /** Rises with each change, or calendars would keep what they have. */
  sequence: number
  start: number
  end: number
  title: string
  description?: string
  location?: string
  url?: string | null
  organizer: { name: string; email: string }
  attendees: { name?: string; email: string }[]
  isCancelled?: boolean
  /** Its hour is asked for, and not yet confirmed. */
  isTentative?: boolean
  now?: number
}

export const bookingUid = (id: string): string => `booking-${id}@daymark`

const uidMark = /booking-([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})@daymark/i
/** The same in hexadecimal digits, two for each character: so Outlook wraps foreign ids into its own longer ones. */
const hexMark = /626f6f6b696e672d(?:[0-9a-f]{2}){36}406461796d61726b/i

/** The booking whose letter came back as a calendar's event. */
export function bookingIn(uid: string): string | undefined {
  const [wrapped = ''] = hexMark.exec(uid) ?? []
  const unwrapped = wrapped.replace(/../g, (two) => String.fromCharCode(Number.parseInt(two, 16)))
  return uidMark.exec(unwrapped || uid)?.[1]?.toLowerCase()
}

const moment = (at: number) => new Date(at).toISOString().replace(/[-:]|\.\d+/g, '')

const text = (value: string) => value.replace(/[\\;,]/g, '\\$&').replace(/\r\n|\r|\n/g, '\\n')

/** A parameter can hold neither quotes nor line breaks. */
const name = (value: string) => `"${value.replace(/["\r\n]+/g, ' ').trim()}"`

/** Lines of at most 75 bytes; the rest goes on after a blank. */
function fold(line: string): string {
  const lines: string[] = []
  let size = 0
  let current = ''
  for (const char of line) {
    const bytes = new TextEncoder().encode(char).length
    if (size + bytes > 74) {
      lines.push(current)
      current = ''
      size = 1
    }
    current += char
    size += bytes
  }
  return [...lines, current].join('\r\n ')
}

/** The file that puts a booking into a calendar, moves it there, or takes it out. */
export function calendarFile(event: CalendarEvent): string {
  const { uid, sequence, organizer, attendees, isCancelled, isTentative, now = Date.now() } = event
  const lines = [
    'BEGIN:VCALENDAR',
    'VERSION:2.0',
    'PRODID:-//Orvane//Daymark//EN',
    'CALSCALE:GREGORIAN',
    `METHOD:${isCancelled ? 'CANCEL' : 'REQUEST'}`,
    'BEGIN:VEVENT',
    `UID:${uid}`,
    `SEQUENCE:${sequence}`,
    `DTSTAMP:${moment(now)}`,
    `DTSTART:${moment(event.start)}`,
    `DTEND:${moment(event.end)}`,
    `SUMMARY:${text(event.title)}`,
    event.description && `DESCRIPTION:${text(event.description)}`,
    event.location && `LOCATION:${text(event.location)}`,
    event.url && `URL:${event.url.replace(/\s/g, '')}`,
    `ORGANIZER;CN=${name(organizer.name)}:mailto:${organizer.email}`,
    ...attendees.map(
      (guest) =>
        `ATTENDEE;CN=${name(guest.name || guest.email)};ROLE=REQ-PARTICIPANT;PARTSTAT=ACCEPTED;RSVP=FALSE:mailto:${guest.email.replace(/\s/g, '')}`,
    ),
    `STATUS:${isCancelled ? 'CANCELLED' : isTentative ? 'TENTATIVE' : 'CONFIRMED'}`,
    'TRANSP:OPAQUE',
    'END:VEVENT',
    'END:VCALENDAR',
  ]
  return `${lines
    .filter((line) => typeof line === 'string' && line !== '')
    .map((line) => fold(String(line)))
    .join('\r\n')}\r\n`
}
