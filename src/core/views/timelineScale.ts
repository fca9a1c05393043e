import { addDays, type Day, daysBetween } from '#lib/day.ts'
import { type Span, weekday } from './spans.ts'

export type Zoom = 'day' | 'week' | 'month' | 'quarter' | 'year'

interface ZoomLevel {
  key: Zoom
  label: string
  shortLabel: string
  dayWidth: number
  /** How far a step to the next or previous period goes, in days. */
  step: number
}

/** From the closest to the widest. */
export const zoomLevels: readonly ZoomLevel[] = [
  { key: 'day', label: 'Days', shortLabel: 'D', dayWidth: 40, step: 7 },
  { key: 'week', label: 'Weeks', shortLabel: 'W', dayWidth: 24, step: 14 },
  { key: 'month', label: 'Months', shortLabel: 'M', dayWidth: 6, step: 61 },
  { key: 'quarter', label: 'Quarters', shortLabel: 'Q', dayWidth: 2, step: 183 },
  { key: 'year', label: 'Years', shortLabel: 'Y', dayWidth: 0.75, step: 730 },
]

/** The days that are drawn. Scrolling to an end moves them on, so that there is none. */
export interface Scale {
  timelineStart: Day
  dayCount: number
  dayWidth: number
}

/** Some screens to either side of a day. It begins on a Monday, so that weekends fall in step. */
export function scaleAround(day: Day, dayWidth: number): Scale {
  const dayCount = 7 * Math.ceil(6000 / dayWidth / 7)
  const start = addDays(day, -Math.floor(dayCount / 2))
  return { timelineStart: addDays(start, -weekday(start)), dayCount, dayWidth }
}

export const leftOf = ({ timelineStart, dayWidth }: Scale, day: Day): number =>
  daysBetween(timelineStart, day) * dayWidth

export const barOf = (scale: Scale, { start, end }: Span) => ({
  left: leftOf(scale, start),
  width: (daysBetween(start, end) + 1) * scale.dayWidth,
})

/** Where the marker of today stands; nothing before the scale begins. */
export function todayLeft(scale: Scale, today: Day): number | undefined {
  const left = leftOf(scale, today)
  return left < 0 ? undefined : left + scale.dayWidth / 2
}

/** Today, or where the nearest bar begins when none lies within sight of today. */
export function openingDay(spans: readonly Span[], today: Day): Day {
  const [first, last] = [addDays(today, -3), addDays(today, 14)]
  let nearest = today
  let distance = Number.POSITIVE_INFINITY
  for (const { start, end } of spans) {
    if (end >= first && start <= last) return today
    const away = Math.abs(daysBetween(today, end < today ? end : start))
    if (away >= distance) continue
    distance = away
    nearest = start
  }
  return nearest
}
