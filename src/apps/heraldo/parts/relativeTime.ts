import { writeShortDate } from '#core/ui/notation.ts'

const day = 1440

/** A list's short stamp: "just now", "5m ago", "3d ago", then the date. */
export function relativeTime(moment: string | null | undefined, now = Date.now()): string {
  if (!moment) return '—'
  const minutes = Math.floor((now - Date.parse(moment)) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < day) return `${Math.floor(minutes / 60)}h ago`
  if (minutes < 7 * day) return `${Math.floor(minutes / day)}d ago`
  if (minutes < 30 * day) return `${Math.floor(minutes / (7 * day))}w ago`
  return writeShortDate(moment)
}
