import { addDays, type Day } from '#lib/day.ts'

interface Dated {
  start_date: Day | null
  due_date: Day | null
}

/** The days of a task's bar: without a start it begins today, and without a due date it takes three days. */
export function barDates({ start_date, due_date }: Dated, today: Day): { start: Day; end: Day } {
  // What was due before today, and has no start, lies on its own day.
  const start = start_date ?? (due_date && due_date < today ? due_date : today)
  return { start, end: due_date ?? addDays(start, 3) }
}

/** What a dragged bar writes; nothing where its end would come before its start. */
export function draggedDates(
  task: Dated,
  part: 'whole' | 'start' | 'end',
  days: number,
  today: Day,
): Partial<Dated> | undefined {
  const { start, end } = barDates(task, today)
  if (days === 0) return undefined
  if (part === 'whole') return { start_date: addDays(start, days), due_date: addDays(end, days) }
  if (part === 'start') {
    const first = addDays(start, days)
    return first < end ? { start_date: first } : undefined
  }
  const last = addDays(end, days)
  return last > start ? { due_date: last } : undefined
}
