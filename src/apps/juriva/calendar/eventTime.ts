import type { Writers } from '#core/ui/notation.ts'
import type { PracticeEvent } from '../records/events.ts'

/** "09:30" as the clock at the court shows it, in the reader's way of writing hours. */
export const clockTime = (time: string, { time: write }: Pick<Writers, 'time'>): string =>
  write(`2027-01-01T${time.slice(0, 5)}`)

const cityOf = (zone: string) => (zone.split('/').at(-1) ?? zone).replaceAll('_', ' ')

/** Where the clock is that an event goes by, if not where the reader is. */
export function placeOfClock({ zone, start_time }: PracticeEvent): string {
  const own = Intl.DateTimeFormat().resolvedOptions().timeZone
  return start_time && zone !== own ? ` in ${cityOf(zone)}` : ''
}

/** "09:30 — 11:00 in New York"; empty for the whole day. */
export function hoursOf(event: PracticeEvent, write: Pick<Writers, 'time'>): string {
  const { start_time, end_time } = event
  if (!start_time) return ''
  const end = end_time ? ` — ${clockTime(end_time, write)}` : ''
  return clockTime(start_time, write) + end + placeOfClock(event)
}
