import { addDays, type Day } from '#lib/day.ts'

/** So many weeks stand side by side, this one last. */
export const weeks = 12

const daysSinceMonday = (day: Day) => (new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7

/** The mails of each day by week and weekday, Monday first; nothing for days that are to come. */
export function activityOf(
  counts: ReadonlyMap<Day, { sent: number; received: number }>,
  today: Day,
) {
  const start = addDays(today, -daysSinceMonday(today) - 7 * (weeks - 1))
  const days = Array.from({ length: 7 }, (_, row) =>
    Array.from({ length: weeks }, (_, week) => addDays(start, 7 * week + row)),
  )
  const countOf = (day: Day) => {
    const { sent, received } = counts.get(day) ?? { sent: 0, received: 0 }
    return sent + received
  }
  const past = days
    .flat()
    .filter((day) => day <= today)
    .sort()
  const busiest = past.reduce<Day | undefined>(
    (best, day) => (countOf(day) > (best ? countOf(best) : 0) ? day : best),
    undefined,
  )
  return {
    days,
    values: days.map((row) => row.map((day) => (day <= today ? countOf(day) : undefined))),
    total: past.reduce((sum, day) => sum + countOf(day), 0),
    activeDays: past.filter((day) => countOf(day) > 0).length,
    busiest: busiest && { day: busiest, count: countOf(busiest) },
  }
}
