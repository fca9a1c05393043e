import { cellOf, isEmptyCell } from '#lib/databases/model.ts'
import type { PropertyRecord, RowRecord } from '#lib/databases/sheetChange.ts'
import { computeSummary, formatSummaryValue } from '#lib/databases/summaries.ts'

/**
 * The sum and the average of a range, written as its columns write them. Texts say nothing, and columns that
 * count in different units are not added.
 */
export function selectionFigures(
  rows: readonly RowRecord[],
  columns: readonly PropertyRecord[],
): string {
  const summed = columns.filter((column) =>
    rows.some((row) => typeof cellOf(row, column.id) === 'number'),
  )
  const [first] = summed
  if (!first) return ''
  const unitOf = ({ options }: PropertyRecord) => {
    const { format = 'number', currencySymbol = '' } = (options ?? {}) as Record<string, unknown>
    return `${format} ${currencySymbol}`
  }
  if (summed.some((column) => unitOf(column) !== unitOf(first))) return ''
  const cells = summed.flatMap((column) => rows.map((row) => cellOf(row, column.id)))
  const numbers = cells.filter((cell) => typeof cell === 'number' && !isEmptyCell(cell))
  if (numbers.length < 2) return ''
  const figure = (kind: 'sum' | 'avg') =>
    formatSummaryValue(computeSummary(kind, numbers, first), first)
  return `Sum ${figure('sum')} • Average ${figure('avg')}`
}
