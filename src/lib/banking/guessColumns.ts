import { type Cell, isBlankRow, textOf } from '../tables/cells.ts'
import { type DayOrder, readCellDay } from '../tables/dayText.ts'
import { type DecimalMark, readNumber } from '../tables/numberText.ts'

/** The columns of a bank's file whose headers say nothing, or that has none, by what stands in them. */
export function guessColumns(
  cells: readonly Cell[][],
  { dayOrder, decimal }: { dayOrder: DayOrder; decimal: DecimalMark },
): { date?: number; amount?: number; description?: number } {
  const rows = cells.filter((row) => !isBlankRow(row)).slice(0, 100)
  const width = Math.max(...rows.map((row) => row.length), 0)
  const columns = Array.from({ length: width }, (_, column) => {
    const filled = rows.map((row) => row[column]).filter((cell) => textOf(cell))
    const isDay = (cell: Cell | undefined) => Boolean(readCellDay(cell, dayOrder))
    const isCents = (cell: Cell | undefined) =>
      typeof readNumber(cell, decimal) === 'number' && /\d[.,]\d{2}\b/.test(textOf(cell))
    const days = filled.filter(isDay).length
    const amounts = filled.filter((cell) => !isDay(cell) && isCents(cell)).length
    const letters = filled.map((cell) => textOf(cell).replace(/[^\p{L}]/gu, '').length)
    return { column, days, amounts, letters: letters.reduce((sum, count) => sum + count, 0) }
  })
  const most = (key: 'days' | 'amounts' | 'letters') => {
    const best = columns.reduce((a, b) => (b[key] > a[key] ? b : a), columns[0]!)
    return best?.[key] ? best.column : undefined
  }
  const [date, amount, description] = [most('days'), most('amounts'), most('letters')]
  return {
    ...(date !== undefined && { date }),
    ...(amount !== undefined && { amount }),
    ...(description !== undefined && { description }),
  }
}
