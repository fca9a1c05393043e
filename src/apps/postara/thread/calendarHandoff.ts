/*
 * Turns a mail thread into a calendar event: one half finds a day in free text, the other packs
 * the chosen details with a reference to the thread. The search tries a numeric date, a month with
 * a day, “tomorrow” or “today”, and a weekday; the first form that fits wins, wherever it stands
 * in the text. The event takes its day as a string, so a found Date has to be written out in
 * between.
 */
import { monthNames } from '#lib/day.ts'
import type { MailThread } from '../records/mail.ts'

export interface DetectedDate {
  date: Date
  /** What was recognised, in small letters. */
  source: string
}

const months = monthNames.map((name) => name.toLowerCase())
const monthWord = [...months, ...months.map((name) => name.slice(0, 3)), 'sept'].join('|')
const monthAndDay = new RegExp(
  `\\b(${monthWord})\\s+(\\d{1,2})(?:[a-z]{1,2})?\\b(?:,?\\s+(\\d{4})\\b)?`,
)
/**
 * One group for each weekday, Sunday first, so that the place of the group that matched is the
 * number getDay() uses. Reordering them would shift the dates.
 */
const weekday =
  /\b(next\s+)?(?:(sun(?:day)?)|(mon(?:day)?)|(tue(?:s(?:day)?)?)|(wed(?:nesday)?)|(thu(?:r(?:s(?:day)?)?)?)|(fri(?:day)?)|(sat(?:urday)?))\b/

const day = 86_400_000

/** The first day that a text speaks of; nothing where it speaks of none. */
export function detectMeetingDate(text: string, now: Date): DetectedDate | undefined {
  const words = text.toLowerCase()
  const [iso, ...parts] = /\b(\d{4})-(\d\d)-(\d\d)\b/.exec(words) ?? []
  if (iso) {
    const [year, month, date] = parts.map(Number) as [number, number, number]
    // Date carries a 13th month over into the next year: 2027-13-05 becomes 5 January 2028, which
    // the check below rejects, and the search goes on.
    const found = new Date(year, month - 1, date)
    if (found.getMonth() === month - 1 && found.getDate() === date)
      return { date: found, source: iso }
  }

  const named = monthAndDay.exec(words)
  if (named) {
    const [source, name = '', date, year] = named
    const month = months.findIndex((each) => each.startsWith(name.slice(0, 3)))
    // At noon on 10 March 2027, “mar 3” is first 3 March 2027, more than a day gone, and so moves
    // to 2028.
    const found = new Date(year ? Number(year) : now.getFullYear(), month, Number(date))
    // Nobody plans what is over.
    if (!year && found.getTime() < now.getTime() - day) found.setFullYear(found.getFullYear() + 1)
    return { date: found, source }
  }

  for (const [source, days] of [
    ['tomorrow', 1],
    ['today', 0],
  ] as const) {
    if (!new RegExp(`\\b${source}\\b`).test(words)) continue
    const found = new Date(now)
    found.setDate(found.getDate() + days)
    return { date: found, source }
  }

  const said = weekday.exec(words)
  if (!said) return undefined
  const [source, next, ...names] = said
  const wanted = names.findIndex((name) => name !== undefined)
  // Whoever names the weekday that it is means the one in a week, and "next" is the week after this one.
  const ahead = (wanted - now.getDay() + 7) % 7 || 7
  const endsThisWeek = now.getDay() === 0 ? 0 : 7 - now.getDay()
  // From a Wednesday, “next friday” has ahead 2, within the 4 days left up to Sunday, so 7 more
  // make it 9. “next monday” has ahead 5, already past Sunday, and stays at 5.
  const found = new Date(now)
  found.setDate(found.getDate() + ahead + (next && ahead <= endsThisWeek ? 7 : 0))
  return { date: found, source }
}

export interface CalendarHandoffEvent {
  title: string
  date: string
  time: string
  durationMinutes: number
  attendees: string[]
  source: {
    app: 'postara'
    thread_id: string
    account_id: string | null
    subject: string
    snippet: string
  }
  created_at: string
}

interface EventWish
  extends Pick<CalendarHandoffEvent, 'title' | 'date' | 'time' | 'durationMinutes'> {
  thread: Pick<MailThread, 'id' | 'subject'> &
    Partial<Pick<MailThread, 'account_id' | 'snippet' | 'participant_emails'>>
  nowIso?: string
}

/** A meeting that comes of a thread, with whoever takes part in it and the way back. */
export function buildCalendarEvent({
  title,
  thread,
  nowIso,
  ...when
}: EventWish): CalendarHandoffEvent {
  return {
    title: title.trim(),
    ...when,
    attendees: [...new Set(thread.participant_emails ?? [])],
    source: {
      app: 'postara',
      thread_id: thread.id,
      account_id: thread.account_id ?? null,
      subject: thread.subject,
      snippet: thread.snippet ?? '',
    },
    created_at: nowIso ?? new Date().toISOString(),
  }
}
