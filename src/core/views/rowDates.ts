import { writeTime } from '#core/ui/notation.ts'
import { cellOf, type DatabaseProperty, type DatabaseRow, optionOf } from '#lib/databases/model.ts'
import { addDays, type Day, dayOf, daysBetween } from '#lib/day.ts'
import { readLocalDay } from '#lib/formula/values.ts'
import { type Span, type SpanPart, shiftSpan } from './spans.ts'

interface DateColumns {
  start: DatabaseProperty
  end?: DatabaseProperty
}

/** The moment of a cell with a time of day; nothing where its column holds days. */
function momentOf(property: DatabaseProperty, cell: unknown): Date | undefined {
  if (optionOf(property, 'includeTime') !== true || typeof cell !== 'string') return undefined
  const moment = new Date(cell)
  const hasTime = cell.length > 10 && (moment.getHours() !== 0 || moment.getMinutes() !== 0)
  return hasTime ? moment : undefined
}

/** "9:30 AM", where a cell has a time. */
export function timeOf(property: DatabaseProperty, cell: unknown): string | undefined {
  const moment = momentOf(property, cell)
  return moment && writeTime(moment)
}

/** The days that a row takes up; nothing without a first one. An end before the start counts as none. */
export function spanOf(row: DatabaseRow, { start, end }: DateColumns): Span | undefined {
  const first = readLocalDay(cellOf(row, start.id))
  const last = end && readLocalDay(cellOf(row, end.id))
  return first ? { start: first, end: last && last > first ? last : first } : undefined
}

/** A date on another day, at the same time on the wall. */
function onDay(property: DatabaseProperty, cell: unknown, day: Day): string {
  const moment = momentOf(property, cell)
  if (!moment) return day
  moment.setDate(moment.getDate() + daysBetween(readLocalDay(cell)!, day))
  return moment.toISOString()
}

/** The cells of a row whose first day is moved to a moment; its last day comes along. */
export function moveToMoment(
  row: DatabaseRow,
  columns: DateColumns,
  moment: Date,
): Record<string, string> {
  const span = spanOf(row, columns)
  const days = span ? daysBetween(span.start, dayOf(moment)) : 0
  return {
    ...changeDates(row, columns, 'whole', days),
    [columns.start.id]: moment.toISOString(),
  }
}

/** The cells that change when a row's days are moved, or pulled at one end. */
export function changeDates(
  row: DatabaseRow,
  { start, end }: DateColumns,
  part: SpanPart,
  days: number,
): Record<string, string> {
  const span = spanOf(row, { start, end })
  if (!span) return {}
  const next = shiftSpan(span, part, days)
  const cells: Record<string, string> = {}
  if (next.start !== span.start) cells[start.id] = onDay(start, cellOf(row, start.id), next.start)
  if (!end) return cells
  const last = cellOf(row, end.id)
  const lastDay = readLocalDay(last)
  if (part === 'whole') {
    if (lastDay) cells[end.id] = onDay(end, last, addDays(lastDay, days))
  } else if (next.end !== lastDay && (next.start !== span.start || next.end !== span.end)) {
    cells[end.id] = onDay(end, last, next.end)
  }
  return cells
}
