import { timeAgo } from '#lib/relativeTime.ts'

const day = 86_400_000

/** As a list shows it: the hour today, the day this year, and the date before that. */
export function listTime(time: string | null, locale: string, now = new Date()): string {
  const at = new Date(time ?? '')
  if (Number.isNaN(at.getTime())) return ''
  const isToday = at.toDateString() === now.toDateString()
  if (isToday) return at.toLocaleTimeString(locale, { hour: 'numeric', minute: '2-digit' })
  const isRecent =
    at.getFullYear() === now.getFullYear() || now.getTime() - at.getTime() < 180 * day
  return at.toLocaleDateString(
    locale,
    isRecent
      ? { month: 'short', day: 'numeric' }
      : { year: 'numeric', month: 'short', day: 'numeric' },
  )
}

export const wholeTime = (time: string | Date | null, locale: string): string =>
  time ? new Date(time).toLocaleString(locale, { dateStyle: 'medium', timeStyle: 'short' }) : ''

/** "3 days ago"; other languages get the time itself. */
export const ageOf = (time: string, locale: string): string =>
  locale === 'en' ? timeAgo(time, new Date()) : listTime(time, locale)
