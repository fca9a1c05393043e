import { readCsvLines } from '#lib/csv.ts'
import { roundTo } from '#lib/number.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { total } from '#lib/reports/balances.ts'
import { spreadYear } from '#lib/reports/budget.ts'

/** Planned amounts by cell. */
export type Amounts = ReadonlyMap<string, number>
/** Cells and what they become; null empties one. */
export type Changes = ReadonlyMap<string, number | null>

/** Months are counted from 1; the column after December holds the year's sum. */
export const yearColumn = 13
export const cellKey = (accountId: string, month: number) => `${accountId}:${month}`
const months = Array.from({ length: 12 }, (_, i) => i + 1)

export function withChanges(amounts: Amounts, changes: Changes): Amounts {
  const next = new Map(amounts)
  for (const [key, amount] of changes) {
    if (amount === null) next.delete(key)
    else next.set(key, amount)
  }
  return next
}

const monthsOf = (amounts: Amounts, accountId: string) =>
  months.map((month) => amounts.get(cellKey(accountId, month)) ?? 0)

export const yearOf = (amounts: Amounts, accountId: string): number =>
  total(monthsOf(amounts, accountId))

/** What a cell shows; nothing where nothing is planned. */
export function amountAt(amounts: Amounts, accountId: string, column: number): number | undefined {
  if (column !== yearColumn) return amounts.get(cellKey(accountId, column))
  return months.some((month) => amounts.has(cellKey(accountId, month)))
    ? yearOf(amounts, accountId)
    : undefined
}

/** The figure in a typed or pasted text: null for an empty one, undefined for what is no figure. */
export function readAmount(text: string, locale: string, digits = 2): number | null | undefined {
  const trimmed = text.trim()
  if (!trimmed || /^[-–—]$/.test(trimmed)) return null
  const { number, problem } = readTypedNumber(trimmed, locale, { places: digits, negative: true })
  return problem ? undefined : roundTo(Number(number), digits)
}

type Block = (number | null | undefined)[][]

/** The figures copied from another sheet, without the headings above and the names beside them. */
export function readBlock(text: string, locale: string, digits = 2): Block {
  const lines = readCsvLines(text, '\t')
  if (lines.length > 1 && lines.at(-1)?.join('') === '') lines.pop()
  let block: Block = lines.map((line) => line.map((cell) => readAmount(cell, locale, digits)))
  const isHeading = (cells: Block[number]) =>
    cells.includes(undefined) && !cells.some((cell) => typeof cell === 'number')
  while (block.length > 1 && isHeading(block[0]!)) block = block.slice(1)
  while ((block[0]?.length ?? 0) > 1 && isHeading(block.map(([first]) => first))) {
    block = block.map((cells) => cells.slice(1))
  }
  return block
}

export interface CellRange {
  /** Places in the list of accounts, both ends included. */
  rows: [number, number]
  columns: [number, number]
}

/**
 * Puts figures into cells from the range's first one on; a single figure fills the whole range. A year's sum
 * is spread over its months. Also says how many found no place or could not be read.
 */
export function placeBlock(
  amounts: Amounts,
  accountIds: readonly string[],
  { rows, columns }: CellRange,
  block: Block,
  digits = 2,
): { changes: Changes; skipped: number } {
  const changes = new Map<string, number | null>()
  let skipped = 0
  const isSingle = block.length === 1 && block[0]?.length === 1
  const height = isSingle ? rows[1] - rows[0] + 1 : block.length
  for (let i = 0; i < height; i++) {
    const accountId = accountIds[rows[0] + i]
    const cells = isSingle
      ? Array.from({ length: columns[1] - columns[0] + 1 }, () => block[0]![0])
      : (block[i] ?? [])
    cells.forEach((amount, j) => {
      const column = columns[0] + j
      if (!accountId || column > yearColumn || amount === undefined) {
        if (amount !== null) skipped++
      } else if (column < yearColumn) {
        changes.set(cellKey(accountId, column), amount)
      } else if (columns[0] === yearColumn) {
        const spread =
          amount === null ? [] : spreadYear(amount, monthsOf(amounts, accountId), digits)
        for (const month of months) {
          changes.set(cellKey(accountId, month), spread[month - 1] ?? null)
        }
      }
      // Beside its months, a year's sum says nothing new.
    })
  }
  return { changes, skipped }
}
