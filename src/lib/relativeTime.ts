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

/** The same with little room: "5m ago", "3d ago". */
export function shortAge(moment: string | Date, now: Date): string {
  const minutes = Math.round(minutesBetween(new Date(moment), now))
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < 1440) return `${Math.round(minutes / 60)}h ago`
  return `${Math.round(minutes / 1440)}d ago`
}
