/*
 * Turns raw events from Google and Microsoft calendars into the shape of the app's own meetings,
 * so that one view can show them side by side. The input is unknown and read field by field, with
 * a fallback where something is missing; cancelled events give undefined and are to be dropped by
 * the caller. Descriptions stay as they came until they are shown, when a separate function makes
 * plain text of them.
 */
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import type { MeetingOccurrence } from '../records/meetings.ts'

/** An event of a calendar elsewhere, in the form of our own meetings. It is shown, and never stored. */
export interface ExternalCalendarEvent extends MeetingOccurrence {
  /**
   * Its presence also tells an outside event from a workspace meeting, as the schedule checks for
   * this key.
   */
  source: 'google' | 'microsoft'
  isAllDay: boolean
  googleEventId?: string
  googleCalendarColor?: string
  googleMeetUrl?: string
  microsoftEventId?: string
  microsoftCalendarColor?: string
  microsoftTeamsUrl?: string
}

const googleColors: Partial<Record<string, string>> = {
  1: '#7986cb',
  2: '#33b679',
  3: '#8e24aa',
  4: '#e67c73',
  5: '#f6bf26',
  6: '#f4511e',
  7: '#039be5',
  8: '#616161',
  9: '#3f51b5',
  10: '#0b8043',
  11: '#d50000',
}
const microsoftColors: Partial<Record<string, string>> = {
  'Red category': '#d13438',
  'Orange category': '#f7630c',
  'Yellow category': '#c19c00',
  'Green category': '#107c10',
  'Blue category': '#0078d4',
  'Purple category': '#8764b8',
}

interface Facts {
  id: string
  title: string
  description: string | null
  starts_at: string
  ends_at: string
  meeting_link: string | null
  location: string | null
}

/**
 * Fills the meeting fields that the facts don't supply. Each outside event counts as a single
 * occurrence that doesn't repeat, and its start stands in for the created and updated times.
 */
const meetingOf = (facts: Facts): MeetingOccurrence => ({
  ...facts,
  workspace_id: '',
  timezone: 'UTC',
  recurrence_type: 'none',
  recurrence_end_date: null,
  reminder_minutes: null,
  reminded_until: null,
  people: [],
  created_by: '',
  created_at: facts.starts_at,
  updated_at: facts.starts_at,
  occurrenceDate: new Date(facts.starts_at),
  isRecurring: false,
})

/**
 * Turns an empty text into null, so that the ?? fallbacks below work for it as for a missing one.
 */
const filled = (value: unknown): string | null => readText(value, '') || null

/** Whole days stand at noon, which is the same day for every reader. */
const noon = (day: unknown) => `${readText(day, '')}T12:00:00`

export function googleEvent(event: unknown): ExternalCalendarEvent | undefined {
  const {
    id,
    status,
    summary,
    description,
    location,
    start,
    end,
    colorId,
    conferenceData,
    hangoutLink,
  } = readObject(event)
  if (status === 'cancelled') return undefined
  // Google gives timed events a dateTime and whole days a date, so a start without dateTime marks
  // a whole day.
  const isAllDay = !readObject(start).dateTime
  // Noon is written without an offset, which JavaScript reads as local time. The day therefore
  // stays the same in any time zone.
  const momentOf = (side: unknown) =>
    filled(readObject(side).dateTime) ?? noon(readObject(side).date)
  // Of the ways into a conference only the first video entry counts; phone entries are skipped.
  // Without one, hangoutLink is the next choice.
  const video = readList(readObject(conferenceData).entryPoints)
    .filter(isObject)
    .find(({ entryPointType }) => entryPointType === 'video')
  const link = filled(video?.uri) ?? filled(hangoutLink)
  return {
    ...meetingOf({
      id: `gcal-${id}`,
      title: filled(summary) ?? '(No title)',
      description: filled(description),
      starts_at: momentOf(start),
      ends_at: momentOf(end),
      meeting_link: link,
      location: filled(location),
    }),
    source: 'google',
    isAllDay,
    googleEventId: readText(id, ''),
    googleCalendarColor: googleColors[String(colorId)] ?? '#4285f4',
    ...(link && { googleMeetUrl: link }),
  }
}

export function microsoftEvent(event: unknown): ExternalCalendarEvent | undefined {
  const {
    id,
    isCancelled,
    subject,
    body,
    location,
    start,
    end,
    isAllDay,
    categories,
    onlineMeetingUrl,
  } = readObject(event)
  if (isCancelled === true) return undefined
  // Here a side is text, not an object as with Google. A whole day given as a bare date is moved
  // to noon, and text with a T in it is kept as it is.
  const momentOf = (side: unknown) => {
    const text = readText(side, '')
    return isAllDay === true && !text.includes('T') ? noon(text) : text
  }
  const link = filled(onlineMeetingUrl)
  return {
    ...meetingOf({
      id: `msft-${id}`,
      title: filled(subject) ?? '(No title)',
      description: filled(body),
      starts_at: momentOf(start),
      ends_at: momentOf(end),
      meeting_link: link,
      location: filled(location),
    }),
    source: 'microsoft',
    isAllDay: isAllDay === true,
    microsoftEventId: readText(id, ''),
    microsoftCalendarColor: microsoftColors[String(readList(categories)[0])] ?? '#0078d4',
    ...(link && { microsoftTeamsUrl: link }),
  }
}

const entities: [string, string][] = [
  ['&nbsp;', ' '],
  ['&amp;', '&'],
  ['&lt;', '<'],
  ['&gt;', '>'],
  ['&#39;', "'"],
  ['&quot;', '"'],
]

/** An event's description as plain text, without what Teams adds below it. */
export function eventDescriptionToText(
  description: string | null | undefined,
  source: ExternalCalendarEvent['source'],
): string {
  if (!description) return ''
  // Breaks and paragraph ends become new lines first, because the last step replaces any tag with
  // a space and would lose them.
  let text = description
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<\/p\s*>/gi, '\n')
    .replace(/<[^>]*>/g, ' ')
  // Entities are decoded after the tags are gone, so an escaped &lt;b&gt; survives as visible text
  // instead of being removed as a tag.
  for (const [entity, character] of entities) text = text.replaceAll(entity, character)
  // Carriage returns go first, as they would otherwise stand between new lines and hide a run of
  // empty ones. At most one empty line is left between paragraphs.
  text = text
    .replace(/\r/g, '')
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  if (source === 'microsoft') {
    // Cuts from the Teams heading to the end, along with a line of five or more underscores right
    // above it. "Agenda", such a line and the heading leave "Agenda"; without the heading nothing
    // is cut.
    const place = /(?:[_\s]*_{5,}[_\s]*)?Microsoft Teams meeting\s+Join:/i.exec(text)
    if (place) text = text.slice(0, place.index).trim()
  }
  return text
    .replace(/_{5,}/g, '')
    .replace(/[ \t]{2,}/g, ' ')
    .trim()
}
