import { type Cell, textOf } from '#lib/tables/cells.ts'
import type { DecimalMark } from '#lib/tables/numberText.ts'
import { plural } from '#lib/text.ts'
import { inEnglish } from './germanHeaders.ts'
import {
  cellText,
  cellValue,
  type DateOrder,
  parseMigrationDate,
  parseMigrationNumber,
} from './values.ts'

/** The usable part of one sheet. */
export interface SheetTable {
  fileName: string
  sheetName: string
  /** As `normalizeHeader` gives them. */
  headers: string[]
  originalHeaders: string[]
  /** What stands above them: a title, the company, the day of a report. */
  titles: string[]
  rows: Cell[][]
  /** Where each row stands in the file, whose first row is 1. */
  rowNumbers: number[]
  /** How the file writes its amounts, where that is settled. */
  decimal?: DecimalMark
  /** The decimals that the company's currency has; two where nothing is said. */
  digits?: number
}

export const normalizeHeader = (text: string | undefined): string =>
  (text ?? '')
    .replace(/^\uFEFF/, '')
    .replace(/^\*+/, '')
    .replaceAll('_', ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .toLowerCase()

const headerWords = new Set(
  (
    'name code type date amount debit credit email description quantity qty rate price total status account ' +
    'number currency balance phone reference memo sku customer vendor supplier contact item invoice bill due ' +
    'tax terms no.'
  ).split(' '),
)

/** Text files hold their figures as text. */
const isFigure = (cell: Cell) => typeof cell === 'object' || /^-?\d+([.,]\d+)*$/.test(textOf(cell))

function headerScore(row: readonly Cell[]): number {
  const filled = inEnglish(row.map((cell) => normalizeHeader(textOf(cell)))).filter(Boolean)
  const distinct = [...new Set(filled)]
  if (distinct.length < 2) return -1
  const known = distinct.filter(
    (text) =>
      headerWords.has(text) || text.split(/[ /#()_-]+/).some((part) => headerWords.has(part)),
  )
  return filled.length + distinct.length + 4 * known.length - 3 * row.filter(isFigure).length
}

/** The row that names the columns: exports begin with a title, the company and a date. -1 where there is none. */
export function findHeaderRow(rows: readonly Cell[][]): number {
  let [best, most] = [-1, 0]
  for (const [index, row] of rows.slice(0, 15).entries()) {
    const score = headerScore(row)
    if (score > most) [best, most] = [index, score]
  }
  return best
}

/** The column of the first alias that there is, or -1. The order of the aliases decides, not that of the columns. */
export function findColumn(headers: readonly string[], aliases: readonly string[]): number {
  for (const alias of aliases) {
    const index = headers.indexOf(alias)
    if (index >= 0) return index
  }
  return -1
}

/** What stands below the header row of a sheet, or nothing where it has no rows of data. */
export function extractTable(
  rows: readonly Cell[][],
  names: Pick<SheetTable, 'fileName' | 'sheetName' | 'decimal' | 'digits'>,
): SheetTable | undefined {
  const headerRow = findHeaderRow(rows)
  const headers = rows[headerRow]?.map(textOf) ?? []
  const width = headers.findLastIndex((header) => normalizeHeader(header)) + 1
  const data = rows.flatMap((row, index) => {
    const cells = row.slice(0, width)
    return index > headerRow && cells.some((cell) => textOf(cell))
      ? [{ cells, number: index + 1 }]
      : []
  })
  if (width === 0 || data.length === 0) return
  return {
    ...names,
    headers: inEnglish(headers.slice(0, width).map(normalizeHeader)),
    originalHeaders: headers.slice(0, width),
    titles: rows.slice(0, headerRow).flat().map(textOf).filter(Boolean),
    rows: data.map(({ cells }) => cells),
    rowNumbers: data.map(({ number }) => number),
  }
}

/** How messages name a row: as the spreadsheet counts. */
export const rowLabel = ({ sheetName, rowNumbers }: SheetTable, index: number): string =>
  `${sheetName}, row ${rowNumbers[index] ?? index + 2}`

/** What the parser of one kind makes of a sheet. */
export interface ParseOutcome<Row> {
  rows: Row[]
  errors: string[]
  warnings: string[]
}

/** A row of a sheet, read by the names of its columns. */
export interface SheetRow<Column extends string> {
  label: string
  text(column: Column): string
  date(column: Column): string | null
  /** Null for an empty cell, and for one that holds no amount: those are listed in `faults`. */
  amount(column: Column): number | null
  faults: string[]
}

/** Goes through the rows of a sheet by its columns, each found by its aliases or given as a position. */
export function sheetRows<Column extends string>(
  table: SheetTable,
  columns: Record<Column, readonly string[] | number>,
  order: DateOrder = 'dmy',
): SheetRow<Column>[] {
  const places = Object.fromEntries(
    Object.entries<readonly string[] | number>(columns).map(([column, where]) => [
      column,
      typeof where === 'number' ? where : findColumn(table.headers, where),
    ]),
  ) as Record<Column, number>
  const year = Number(/\b(?:19|20)\d\d\b/.exec(table.titles.join(' '))?.[0]) || undefined
  return table.rows.map((cells, index) => {
    const label = rowLabel(table, index)
    const faults: string[] = []
    return {
      label,
      faults,
      text: (column) => cellText(cells[places[column]]),
      date: (column) => parseMigrationDate(cellValue(cells[places[column]]), order, year),
      amount: (column) => {
        const cell = cells[places[column]]
        const amount = parseMigrationNumber(cellValue(cell), table.decimal)
        const shown = cellText(cell)
        // "n/a" and "-" are ways to write nothing; "1.2.3" is an amount that would go missing.
        if (amount === null && /\d/.test(shown)) {
          faults.push(
            `${label}: "${shown}" in "${table.originalHeaders[places[column]]}" is no amount`,
          )
        }
        return amount
      },
    }
  })
}

/** The first few mistakes of a record as one line. */
export const faultText = (faults: readonly string[]): string =>
  faults.length > 1 ? `${faults[0]} (and ${plural(faults.length - 1, 'more cell')})` : faults[0]!
