import { addDays, type Day, daysBetween } from '../day.ts'
import { exactSum } from '../number.ts'

/** The seven days of the week around a day. 0 begins on Sunday. */
export function weekOf(day: Day, weekStart: number): Day[] {
  // 4 January 1970 was a Sunday.
  const weekday = (((daysBetween('1970-01-04', day) - weekStart) % 7) + 7) % 7
  return Array.from({ length: 7 }, (_, i) => addDays(day, i - weekday))
}

interface WeekEntry {
  project_id: string
  task_id: string | null
  date: Day
  hours: number
}

export interface WeekRow<Entry> {
  key: string
  project_id: string
  task_id: string | null
  /** What was logged on each of the seven days. */
  cells: Entry[][]
  total: number
}

export type WeekLine = Pick<WeekEntry, 'project_id' | 'task_id'>

export const weekLineKey = ({ project_id, task_id }: WeekLine): string =>
  `${project_id}/${task_id ?? ''}`

/** A line for each project and task, those that have no hours yet included. */
export function weekRows<Entry extends WeekEntry>(
  days: readonly Day[],
  entries: readonly Entry[],
  lines: readonly WeekLine[] = [],
): WeekRow<Entry>[] {
  const known = new Map([...lines, ...entries].map((line) => [weekLineKey(line), line]))
  return [...known].map(([key, { project_id, task_id }]) => {
    const own = entries.filter((entry) => weekLineKey(entry) === key)
    return {
      key,
      project_id,
      task_id,
      cells: days.map((day) => own.filter(({ date }) => date === day)),
      total: exactSum(own.map(({ hours }) => hours)),
    }
  })
}
