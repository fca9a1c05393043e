import { addDays, type Day, readDay } from '../day.ts'

export const frequencies = {
  daily: ['day', 1, 0],
  weekly: ['week', 7, 0],
  monthly: ['month', 0, 1],
  quarterly: ['quarter', 0, 3],
  yearly: ['year', 0, 12],
} as const
export type Frequency = keyof typeof frequencies

const isFrequency = (text: string): text is Frequency => Object.hasOwn(frequencies, text)

/** Moves a date on. A day that the new month lacks runs over into the month after it. */
export function advanceScheduleDate(date: Day, frequency: string, count: number): Day {
  if (!isFrequency(frequency)) return date
  const [, days, months] = frequencies[frequency]
  if (!months) return addDays(date, days * count)
  const [year = 0, month = 1, day = 1] = date.split('-').map(Number)
  const first = new Date(Date.UTC(year, month - 1 + months * count, 1)).toISOString().slice(0, 10)
  return addDays(first, day - 1)
}

/**
 * When a schedule books next, as the database works it out: a day that a month lacks is its last one, and
 * the month after has the day that was asked for again.
 */
export function nextRunDate(date: Day, frequency: string, count: number, anchorDay: number): Day {
  if (!isFrequency(frequency) || !frequencies[frequency][2]) {
    return advanceScheduleDate(date, frequency, count)
  }
  const month = advanceScheduleDate(`${date.slice(0, 8)}01`, frequency, count).slice(0, 8)
  let day = anchorDay
  while (!readDay(month + String(day).padStart(2, '0'))) day -= 1
  return month + String(day).padStart(2, '0')
}

interface Schedule {
  next_run_date: Day
  frequency: string
  interval_count: number
  anchor_day: number
  end_date: Day | null
  end_after_count: number | null
  generated_count: number
}

/** The days on which a schedule will book, at most so many. */
export function comingRuns(schedule: Schedule, atMost: number): Day[] {
  const { frequency, interval_count, anchor_day, end_date, end_after_count } = schedule
  const left = (end_after_count ?? Number.POSITIVE_INFINITY) - schedule.generated_count
  const days: Day[] = []
  let day = schedule.next_run_date
  while (days.length < Math.min(atMost, left) && (!end_date || day <= end_date)) {
    days.push(day)
    day = nextRunDate(day, frequency, interval_count, anchor_day)
  }
  return days
}

/** "every month", "every 2 weeks" */
export function intervalText(frequency: string, count: number): string {
  const unit = isFrequency(frequency) ? frequencies[frequency][0] : frequency
  return count === 1 ? `every ${unit}` : `every ${count} ${unit}s`
}
