import type { Day } from '#lib/day.ts'
import { storedMoment } from '../records/rows.ts'

/** A local day and time as it is stored; nine in the morning where no time is given. */
export function toScheduledAt(day: Day, time = ''): string {
  const [year = 0, month = 1, date = 1] = day.split('-').map(Number)
  const [hours = 0, minutes = 0] = (time || '09:00').split(':').map((part) => Number(part) || 0)
  return storedMoment(new Date(year, month - 1, date, hours, minutes))
}
