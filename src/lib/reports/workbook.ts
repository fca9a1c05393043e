import { roundTo, sum } from '../number.ts'

/** What one report says, however it is handed out: on screen, on paper, as a workbook. */
export interface WorkbookSpec {
  /** Without an extension. */
  filename: string
  title: string
  company?: string | null
  subtitle?: string
  /** Of its money columns. */
  currency: string
  sheets: SheetSpec[]
}

export interface SheetSpec {
  name: string
  columns: ColumnSpec[]
  rows: RowSpec[]
  note?: string
  /** The header row gets buttons to filter by. */
  autoFilter?: boolean
  zebra?: boolean
}

type ColumnKind = 'text' | 'money' | 'number' | 'percent' | 'qty' | 'date'

export interface ColumnSpec {
  header: string
  /** Percent values are 0 to 100; dates are days. */
  kind?: ColumnKind
  /** In characters. */
  width?: number
  align?: 'left' | 'center' | 'right'
}

export type CellValue = string | number | null | undefined

export interface RowSpec {
  kind: 'data' | 'section' | 'subtotal' | 'total' | 'blank'
  cells?: CellValue[]
  indent?: number
  /** Empty figures of the row become the sums of the data rows that it closes. */
  autoSum?: boolean
}

/** Text stands on the left, all figures and days on the right. */
export const alignOf = ({ kind = 'text', align }: ColumnSpec) =>
  align ?? (kind === 'text' ? 'left' : 'right')

/** The column whose texts are set in below their section: the names, and not their codes. */
export const leadingColumn = (columns: readonly ColumnSpec[]): number =>
  columns[0]?.header === 'Code' ? 1 : 0

/** Over how many columns a row's first text reaches, where it is a heading and no entry. */
export function labelSpan({ kind, cells = [] }: RowSpec, columns: readonly ColumnSpec[]): number {
  if (kind === 'data' || !cells[0]) return 1
  const next = columns.findIndex((_, i) => i > 0 && (cells[i] ?? '') !== '')
  return next < 0 ? columns.length : next
}

const isSummed = ({ kind }: ColumnSpec) => kind === 'money' || kind === 'number' || kind === 'qty'

/**
 * The rows with their sums filled in. A subtotal closes the data rows since the last section or subtotal,
 * a total those of the whole sheet. Sums are rounded to the digits that amounts have.
 */
export function filledRows<Row extends RowSpec>(
  columns: readonly ColumnSpec[],
  rows: readonly Row[],
): Row[] {
  let since = 0
  return rows.map((row, i) => {
    const first = row.kind === 'total' ? 0 : since
    if (row.kind === 'section' || row.kind === 'subtotal') since = i + 1
    if (!row.autoSum) return row
    const closed = rows.slice(first, i).filter(({ kind }) => kind === 'data')
    const cells = columns.map((column, at) => {
      const own = row.cells?.[at]
      if (!isSummed(column) || (own ?? '') !== '') return own
      const figures = closed.map(({ cells = [] }) => cells[at])
      return roundTo(sum(figures.filter((value) => typeof value === 'number')), 4)
    })
    return { ...row, cells }
  })
}

interface SheetOptions extends Pick<SheetSpec, 'note' | 'autoFilter' | 'zebra'> {
  totalRow?: boolean
  totalLabel?: string
}

/** A sheet of plain rows, closed by their totals where that is asked for. */
export function sheetFromRows(
  name: string,
  columns: ColumnSpec[],
  rows: readonly CellValue[][],
  { totalRow, totalLabel = 'Total', ...options }: SheetOptions = {},
): SheetSpec {
  const data = rows.map((cells): RowSpec => ({ kind: 'data', cells }))
  const total: RowSpec = { kind: 'total', cells: [totalLabel], autoSum: true }
  return { name, columns, rows: totalRow ? [...data, total] : data, ...options }
}
