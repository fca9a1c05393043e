import { dayOf } from '#lib/day.ts'
import { writePageDay } from '#lib/pageNotation.ts'

export const schedulePresets = {
  every_15_min: 'Every 15 minutes',
  hourly: 'Hourly',
  daily: 'Daily',
  weekdays: 'On weekdays',
  weekly: 'Weekly',
} as const
export type SchedulePreset = keyof typeof schedulePresets

export interface RunTime {
  preset: string
  /** "09:00", UTC. */
  time_of_day?: string | null
  /** 0 is Sunday. */
  day_of_week?: number | null
}

/** When a schedule runs next, always after `now` and by UTC. */
export function nextScheduleRun(
  { preset, time_of_day, day_of_week }: RunTime,
  now = new Date(),
): Date {
  const next = new Date(now)
  if (preset === 'every_15_min') {
    next.setUTCMinutes((Math.floor(now.getUTCMinutes() / 15) + 1) * 15, 0, 0)
    return next
  }
  if (preset === 'hourly') {
    next.setUTCHours(now.getUTCHours() + 1, 0, 0, 0)
    return next
  }
  const [hours = 9, minutes = 0] = (time_of_day ?? '09:00').split(':').map(Number)
  next.setUTCHours(hours, minutes, 0, 0)
  const later = (days: number) => next.setUTCDate(next.getUTCDate() + days)
  if (preset === 'weekly') {
    later(((day_of_week ?? 1) - now.getUTCDay() + 7) % 7)
    if (next <= now) later(7)
    return next
  }
  if (next <= now) later(1)
  while (preset === 'weekdays' && [0, 6].includes(next.getUTCDay())) later(1)
  return next
}

/** "in 5 mins", "1 hour ago"; a dash where no time can be read. */
export function formatRelativeDue(time: string | Date | null | undefined, now = new Date()) {
  const distance = time ? new Date(time).getTime() - now.getTime() : Number.NaN
  if (Number.isNaN(distance)) return '—'
  const minutes = Math.round(Math.abs(distance) / 60_000)
  if (minutes < 1) return distance >= 0 ? 'in <1 min' : 'just now'
  const hours = Math.round(minutes / 60)
  const [count, unit] =
    minutes < 60 ? [minutes, 'min'] : hours < 24 ? [hours, 'hour'] : [Math.round(hours / 24), 'day']
  const length = `${count} ${unit}${count === 1 ? '' : 's'}`
  return distance >= 0 ? `in ${length}` : `${length} ago`
}

const units: [Intl.RelativeTimeFormatUnit, number, number][] = [
  ['second', 60, 1],
  ['minute', 3600, 60],
  ['hour', 86_400, 3600],
  ['day', 30 * 86_400, 86_400],
  ['month', 365 * 86_400, 30 * 86_400],
  ['year', Number.POSITIVE_INFINITY, 365 * 86_400],
]
const words = new Intl.RelativeTimeFormat(undefined, { numeric: 'auto' })

function relative(time: string, now: Date): string | undefined {
  const seconds = (new Date(time).getTime() - now.getTime()) / 1000
  const unit = units.find(([, limit]) => Math.abs(seconds) < limit)
  return unit && words.format(Math.round(seconds / unit[2]), unit[0])
}

/** When a rule was last applied, for the list of rules. */
export const formatLastApplied = (time: string | null | undefined, now = new Date()): string =>
  (time && relative(time, now)) || 'never applied'

/** The age of an entry in the activity; older than 30 days it is the date. */
export function formatActivityTime(time: string, now = new Date()): string {
  const isOld = now.getTime() - new Date(time).getTime() >= 30 * 86_400_000
  return isOld ? writePageDay(dayOf(new Date(time))) : (relative(time, now) ?? '')
}
