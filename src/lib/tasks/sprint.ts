import { addDays, type Day, daysBetween } from '#lib/day.ts'
import { startOfDayIn } from '#lib/zone.ts'
import { share } from './share.ts'
import type { WorkstepTask } from './task.ts'

type Counted = Pick<WorkstepTask, 'is_completed' | 'completed_at' | 'status'>

interface SprintDays {
  start_date: Day | null
  end_date: Day | null
}

export function sprintFigures(tasks: readonly Counted[]) {
  const completed = tasks.filter(({ is_completed }) => is_completed).length
  const of = (wanted: string) => tasks.filter(({ status }) => status === wanted).length
  return {
    completed,
    total: tasks.length,
    percent: share(completed, tasks.length),
    inProgress: of('in_progress'),
    blocked: of('blocked'),
  }
}

/** How long a sprint still has, and whether that is little; nothing where it has no last day. */
export function timeLeft({ end_date }: SprintDays, today: Day) {
  if (!end_date) return undefined
  const days = Math.max(0, daysBetween(today, end_date))
  return { text: days === 0 ? 'Ends today' : `${days}d remaining`, isUrgent: days <= 2 }
}

export interface BurndownDay {
  day: Day
  /** How much would be left if the same were done each day; none where the sprint has a single day. */
  ideal?: number
  /** How much was left at the day's end; none for days that are still to come. */
  actual?: number
}

/** What was left of a sprint at the end of each of its days, as its team's time zone has them. */
export function burndown(
  { start_date, end_date }: SprintDays,
  tasks: readonly Counted[],
  today: Day,
  zone: string,
): BurndownDay[] {
  if (!start_date || !end_date || end_date < start_date) return []
  // A year is mistyped sooner than planned.
  const count = Math.min(daysBetween(start_date, end_date) + 1, 400)
  const total = tasks.length
  const done = tasks.flatMap(({ is_completed, completed_at }) =>
    is_completed && completed_at ? Date.parse(completed_at) : [],
  )
  return Array.from({ length: count }, (_, i) => {
    const day = addDays(start_date, i)
    const end = startOfDayIn(zone, addDays(day, 1))
    const ideal = Math.max(0, Math.round((total - (total / (count - 1)) * i) * 10) / 10)
    return {
      day,
      ...(count > 1 && { ideal }),
      ...(day <= today && { actual: total - done.filter((at) => at < end).length }),
    }
  })
}
