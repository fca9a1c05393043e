import { dayOf, writeDay } from './day.ts'

const steps: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365 * 24 * 60],
  ['month', 30 * 24 * 60],
  ['day', 24 * 60],
  ['hour', 60],
  ['minute', 1],
]
const words = new Intl.RelativeTimeFormat('en')

const minutesBetween = (from: Date, to: Date) => (to.getTime() - from.getTime()) / 60_000

/** "just now", "5 minutes ago", "3 days ago", "in 2 hours"; empty for a time that can't be read. */
export function timeAgo(moment: string | Date, now: Date): string {
  const minutes = minutesBetween(now, new Date(moment))
  if (Number.isNaN(minutes)) return ''
  const step = steps.find(([, length]) => Math.abs(minutes) >= length)
  return step ? words.format(Math.trunc(minutes / step[1]), step[0]) : 'just now'
}

/** A moment for lists of events: the local date and time, and its age in short form. */
export function formatEventTime(
  moment: string | Date,
  now: Date,
): { absolute: string; relative: string } {
  const date = new Date(moment)
  if (Number.isNaN(date.getTime())) return { absolute: '', relative: '' }
  const minutes = Math.round(minutesBetween(date, now))
  return {
    absolute: `${writeDay(dayOf(date))}, ${date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })}`,
    relative:
      minutes < 1
        ? 'just now'
        : minutes < 60
          ? `${minutes}m ago`
          : minutes < 1440
            ? `${Math.round(minutes / 60)}h ago`
            : `${Math.round(minutes / 1440)}d ago`,
  }
}
