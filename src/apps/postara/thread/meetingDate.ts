import type { MailThread } from '../records/mail.ts'

const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const weekdays = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']
const monthWords =
  'jan(?:uary)?|feb(?:ruary)?|mar(?:ch)?|apr(?:il)?|may|june?|july?|aug(?:ust)?|sept?(?:ember)?|oct(?:ober)?|nov(?:ember)?|dec(?:ember)?'
const monthAndDay = new RegExp(
  `\\b(${monthWords})\\s+(\\d{1,2})(?:[a-z]{1,2})?\\b(?:,?\\s+(\\d{4})\\b)?`,
)
const weekday =
  /\b(next\s+)?(sun(?:day)?|mon(?:day)?|tue(?:s(?:day)?)?|wed(?:nesday)?|thu(?:r(?:s(?:day)?)?)?|fri(?:day)?|sat(?:urday)?)\b/

const day = 86_400_000
const inDays = (now: Date, days: number) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)

/** A day of the calendar; the 31st of a shorter month is none. */
function realDate(year: number, month: number, date: number): Date | undefined {
  const found = new Date(year, month, date)
  return found.getMonth() === month && found.getDate() === date ? found : undefined
}

/** The first day that a text speaks of, and the words that name it. */
export function detectMeetingDate(
  text: string,
  now = new Date(),
): { date: Date; source: string } | undefined {
  const lower = text.toLowerCase()
  const written = /\b(\d{4})-(\d{2})-(\d{2})\b/.exec(lower)
  if (written) {
    const date = realDate(Number(written[1]), Number(written[2]) - 1, Number(written[3]))
    if (date) return { date, source: written[0] }
  }
  const named = monthAndDay.exec(lower)
  if (named) {
    const month = months.indexOf(named[1]!.slice(0, 3))
    const year = Number(named[3] ?? now.getFullYear())
    const date = realDate(year, month, Number(named[2]))
    const isPast = !named[3] && date && date.getTime() < now.getTime() - day
    const meant = isPast ? realDate(year + 1, month, Number(named[2])) : date
    if (meant) return { date: meant, source: named[0] }
  }
  if (/\btomorrow\b/.test(lower)) {
    const date = new Date(now)
    date.setDate(date.getDate() + 1)
    return { date, source: 'tomorrow' }
  }
  if (/\btoday\b/.test(lower)) return { date: now, source: 'today' }
  const found = weekday.exec(lower)
  if (!found) return undefined
  // The coming one; "next" is the one of the week after, unless that day lies behind us in this week.
  const ahead = (weekdays.indexOf(found[2]!.slice(0, 3)) - now.getDay() + 7) % 7 || 7
  const isThisWeek = now.getDay() !== 0 && ahead <= 7 - now.getDay()
  return { date: inDays(now, ahead + (found[1] && isThisWeek ? 7 : 0)), source: found[0] }
}

interface Planned {
  title: string
  date: string
  time: string
  durationMinutes: number
  thread: Pick<MailThread, 'id' | 'account_id' | 'subject' | 'snippet' | 'participant_emails'>
  nowIso?: string
}

/** What a calendar is told of a meeting that a thread led to. */
export const buildCalendarEvent = ({
  title,
  date,
  time,
  durationMinutes,
  thread,
  nowIso = new Date().toISOString(),
}: Planned) => ({
  title: title.trim(),
  date,
  time,
  durationMinutes,
  attendees: [...new Set(thread.participant_emails ?? [])],
  source: {
    app: 'postara',
    thread_id: thread.id,
    account_id: thread.account_id ?? null,
    subject: thread.subject,
    snippet: thread.snippet,
  },
  created_at: nowIso,
})
