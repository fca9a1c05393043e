import { addDays, type Day } from '../day.ts'

/** A practice in figures, as the database counts them. */
export interface PracticeFigures {
  statuses: Record<string, number>
  practices: Record<string, number>
  open: number
  opened: number
  openedBefore: number
  /** Open matters in which something is late. */
  late: number
  dueSoon: number
  conflicts: number
  byMonth: { month: string; opened: number; closed: number }[]
}

interface CountedMatter {
  id: string
  status: string
  practice_area: string
  opened_on: Day
  closed_on: Day | null
}
interface CountedDate {
  matter_id: string | null
  starts_on: Day | null
  done_at: string | null
}

const countBy = <Row>(rows: readonly Row[], keyOf: (row: Row) => string) =>
  Object.fromEntries([...Map.groupBy(rows, keyOf)].map(([key, own]) => [key, own.length]))

/** The month so many months before another: "2027-01", 2 → "2026-11". */
export function monthBefore(month: string, count: number): string {
  const [year = 0, number = 1] = month.split('-').map(Number)
  return new Date(Date.UTC(year, number - 1 - count, 1)).toISOString().slice(0, 7)
}

/** The same figures of matters and dates that no database holds. */
export function countPractice(
  matters: readonly CountedMatter[],
  dates: readonly CountedDate[],
  conflicts: number,
  today: Day,
): PracticeFigures {
  const open = matters.filter(({ status }) => status !== 'closed')
  const month = today.slice(0, 7)
  const undone = dates.filter(({ done_at, starts_on }) => !done_at && starts_on)
  const late = new Set(
    undone.filter(({ starts_on }) => starts_on! < today).map(({ matter_id }) => matter_id),
  )
  const openedIn = (one: string) =>
    matters.filter(({ opened_on }) => opened_on.startsWith(one)).length
  return {
    statuses: countBy(matters, ({ status }) => status),
    practices: countBy(open, ({ practice_area }) => practice_area),
    open: open.length,
    opened: openedIn(month),
    openedBefore: openedIn(monthBefore(month, 1)),
    late: open.filter(({ id }) => late.has(id)).length,
    dueSoon: undone.filter(
      ({ starts_on }) => starts_on! >= today && starts_on! <= addDays(today, 7),
    ).length,
    conflicts,
    byMonth: Array.from({ length: 12 }, (_, n) => {
      const one = monthBefore(month, 11 - n)
      const closed = matters.filter(({ closed_on }) => closed_on?.startsWith(one)).length
      return { month: one, opened: openedIn(one), closed }
    }),
  }
}

/** How many of the open matters have nothing late, in percent; null without any. */
export const onSchedule = ({ open, late }: Pick<PracticeFigures, 'open' | 'late'>) =>
  open > 0 ? Math.round(((open - late) / open) * 100) : null

/** Hours as a share of what somebody can work, in percent. */
export const loadOf = (hours: number, capacity: number): number =>
  capacity > 0 ? Math.round((hours / capacity) * 100) : 0
