import { addDays } from '#lib/day.ts'
import { dayIn } from '#lib/zone.ts'

interface HalfHour {
  at: string
  opens: number
  clicks: number
  /** Those that a mail program made by itself, whenever it liked. */
  opens_ahead?: number
}

/** Opens and clicks of the seven days from the first open on, in the workspace's zone. */
export function dailyEngagement(counts: readonly HalfHour[], zone: string) {
  const first = counts.find(({ opens }) => opens > 0)
  if (!first) return []
  const byDay = Map.groupBy(counts, ({ at }) => dayIn(zone, at))
  return Array.from({ length: 7 }, (_, offset) => {
    const day = addDays(dayIn(zone, first.at), offset)
    const own = byDay.get(day) ?? []
    return {
      label: new Date(`${day}T12:00:00`).toLocaleDateString('en', { weekday: 'short' }),
      opens: own.reduce((sum, { opens }) => sum + opens, 0),
      clicks: own.reduce((sum, { clicks }) => sum + clicks, 0),
    }
  })
}

/** Opens by weekday, from Monday on, and by hour. */
export function opensMatrix(counts: readonly HalfHour[]): number[][] {
  const matrix = Array.from({ length: 7 }, () => Array<number>(24).fill(0))
  for (const { at, opens, opens_ahead = 0 } of counts) {
    const moment = new Date(at)
    matrix[(moment.getDay() + 6) % 7]![moment.getHours()]! += opens - opens_ahead
  }
  return matrix
}

/** Clicks by the hour of the day. */
export function clicksByHour(counts: readonly HalfHour[]): number[] {
  const hours = Array<number>(24).fill(0)
  for (const { at, clicks } of counts) hours[new Date(at).getHours()]! += clicks
  return hours
}

const days = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

export const dayLabel = (day: number): string => days[day] ?? ''
export const hourLabel = (hour: number): string => `${hour % 12 || 12}${hour < 12 ? 'a' : 'p'}`

/** The hour with the most opens; of equal ones the first of the week. */
export function peakOf(matrix: readonly number[][]) {
  let peak = { day: 0, hour: 0, opens: 0 }
  matrix.forEach((hours, day) => {
    hours.forEach((opens, hour) => {
      if (opens > peak.opens) peak = { day, hour, opens }
    })
  })
  return peak
}
