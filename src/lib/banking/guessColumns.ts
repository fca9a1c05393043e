import { type Cell, isBlankRow, textOf } from '../tables/cells.ts'
import { type DayOrder, readCellDay } from '../tables/dayText.ts'
import { type DecimalMark, readNumber } from '../tables/numberText.ts'
import { parseBankStatementFile } from './parseBankStatement.ts'
import type { StatementField } from './statementFields.ts'

type Guess = Partial<Record<StatementField, number>>

/** The columns of a bank's file whose headers say nothing, or that has none, by what stands in them. */
export function guessColumns(
  cells: readonly Cell[][],
  how: { dayOrder: DayOrder; decimal: DecimalMark },
): Guess {
  const rows = cells.filter((row) => !isBlankRow(row)).slice(0, 100)
  const width = Math.max(...rows.map((row) => row.length), 0)
  const columns = Array.from({ length: width }, (_, column) => {
    const filled = rows.map((row) => row[column]).filter((cell) => textOf(cell))
    const isDay = (cell: Cell | undefined) => Boolean(readCellDay(cell, how.dayOrder))
    const isCents = (cell: Cell | undefined) =>
      typeof readNumber(cell, how.decimal) === 'number' && /\d[.,]\d{2}\b/.test(textOf(cell))
    const days = filled.filter(isDay).length
    const amounts = filled.filter((cell) => !isDay(cell) && isCents(cell)).length
    const letters = filled.map((cell) => textOf(cell).replace(/[^\p{L}]/gu, '').length)
    return { column, days, amounts, letters: letters.reduce((sum, count) => sum + count, 0) }
  })
  const most = (key: 'days' | 'letters') => {
    const best = columns.reduce((a, b) => (b[key] > a[key] ? b : a), columns[0]!)
    return best?.[key] ? best.column : undefined
  }
  const [date, description] = [most('days'), most('letters')]
  const known = {
    ...(date !== undefined && { date }),
    ...(description !== undefined && { description }),
  }
  const money = columns.filter(({ amounts }) => amounts > 0).map(({ column }) => column)
  return {
    ...known,
    ...guessMoney(rows, money, (match) => ({ ...how, match: { ...known, ...match } })),
  }
}

/**
 * Which of the columns with money say what moved, and which what was left: the balance follows from the others.
 * Where none does, people choose, unless there is one alone.
 */
function guessMoney(
  rows: readonly Cell[][],
  money: readonly number[],
  read: (match: Guess) => Parameters<typeof parseBankStatementFile>[1],
): Guess {
  const others = (...taken: number[]) => money.filter((column) => !taken.includes(column))
  // A file with more of them is none of a bank.
  const guesses = money
    .slice(0, 6)
    .flatMap((balance) => [
      ...others(balance).map((amount): Guess => ({ amount, balance })),
      ...others(balance).flatMap((debit) =>
        others(balance, debit).map((credit): Guess => ({ debit, credit, balance })),
      ),
    ])
  const follows = (match: Guess) =>
    parseBankStatementFile(rows, read(match)).closingBalance !== undefined
  return guesses.find(follows) ?? (money.length === 1 ? { amount: money[0]! } : {})
}
