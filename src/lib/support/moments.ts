import { addMonths, type Day, dayOf, daysBetween } from '#lib/day.ts'

export interface MomentPreset {
  label: string
  at: (now: Date) => Date
}

/** A day from now, at an hour of the reader's own clock. */
const dayAt = (now: Date, days: number, hour: number) =>
  new Date(now.getFullYear(), now.getMonth(), now.getDate() + days, hour)

const inHours = (hours: number) => (now: Date) => new Date(now.getTime() + hours * 3_600_000)
const tomorrow = (now: Date) => dayAt(now, 1, 9)
const nextMonth = (now: Date) => dayAt(now, daysBetween(dayOf(now), addMonths(dayOf(now), 1)), 9)
const monday = (now: Date) => dayAt(now, (8 - now.getDay()) % 7 || 7, 9)

export const schedulePresets: readonly MomentPreset[] = [
  { label: 'In one hour', at: inHours(1) },
  { label: 'Tomorrow morning', at: tomorrow },
  { label: 'Monday morning', at: monday },
]

export const snoozePresets: readonly MomentPreset[] = [
  { label: 'In three hours', at: inHours(3) },
  { label: 'Tomorrow', at: tomorrow },
  { label: 'Monday', at: monday },
  { label: 'In a month', at: nextMonth },
]

/** A day and a time such as "09:00" as the reader means them; nothing for one that can't be read or has passed. */
export function momentAt(day: Day, time: string, now: Date): Date | undefined {
  const moment = new Date(`${day}T${time}`)
  return moment.getTime() > now.getTime() ? moment : undefined
}
