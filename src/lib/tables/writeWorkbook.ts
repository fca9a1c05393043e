import type { SheetData } from 'write-excel-file/universal'

export type WorkbookValue = string | number | boolean | null | undefined

/** How a cell looks. Colours as "#EEF0F3". */
interface CellLook {
  bold?: boolean
  italic?: boolean
  ink?: string
  fill?: string
  align?: 'left' | 'center' | 'right'
}

export interface WorkbookColumn<Row> {
  header: string
  value(row: Row): WorkbookValue
  /** "day" takes "2024-03-04" and writes a real date. Numbers are numbers without saying so. */
  kind?: 'day'
  /** As spreadsheets write it: "#,##0.00", "0.0%". */
  format?: string
  look?(row: Row): CellLook | undefined
  /** In characters; else as wide as what it holds. */
  width?: number
}

export interface WorkbookSheet<Row> {
  name: string
  /** Lines above the header: a title, the period, the company; a line of several cells as a list. */
  above?: readonly (string | readonly string[])[]
  columns: readonly WorkbookColumn<Row>[]
  rows: readonly Row[]
  /** Where the header shall not look as it usually does. */
  headerLook?: CellLook
}

/** Names that spreadsheets take: without these marks, up to 31 characters, and each but once. */
export function sheetNames(names: readonly string[]): string[] {
  const taken = new Set<string>()
  return names.map((given) => {
    const plain = given.replace(/[\\/?*[\]:]/g, ' ').slice(0, 31) || 'Sheet1'
    let name = plain
    for (let count = 2; taken.has(name.toLowerCase()); count += 1)
      name = `${plain.slice(0, 28)}_${count}`
    taken.add(name.toLowerCase())
    return name
  })
}

const header = {
  fontWeight: 'bold',
  backgroundColor: '#EEF0F3',
  bottomBorderStyle: 'thin',
  bottomBorderColor: '#9AA1AC',
} as const

function styleOf({ bold, italic, ink, fill, align }: CellLook) {
  return {
    ...(bold && { fontWeight: 'bold' }),
    ...(italic && { fontStyle: 'italic' }),
    ...(ink && { textColor: ink }),
    ...(fill && { backgroundColor: fill }),
    ...(align && { align }),
  }
}

function cellOf<Row>(column: WorkbookColumn<Row>, row: Row) {
  const look = column.look?.(row)
  const content = contentOf(column, row)
  return look ? { ...content, ...styleOf(look) } : content
}

function contentOf<Row>({ value, kind, format }: WorkbookColumn<Row>, row: Row) {
  const content = value(row)
  if (content === null || content === undefined || content === '') return null
  if (kind === 'day' && content >= '1900') {
    const date = new Date(`${content}T00:00:00Z`)
    // Workbooks count a 29 February 1900, which there never was, so that earlier days have the number before.
    if (content < '1900-03-01') date.setUTCDate(date.getUTCDate() - 1)
    return { value: date, type: Date, format: format ?? 'yyyy-mm-dd' }
  }
  if (typeof content === 'number') {
    // No spreadsheet knows such a number.
    if (!Number.isFinite(content)) return null
    return { value: content, type: Number, ...(format && { format }) }
  }
  // A text is never taken for a formula: its cell says what it is.
  return typeof content === 'boolean'
    ? { value: content, type: Boolean }
    : { value: content, type: String }
}

const widthOf = <Row>({ header, value, width }: WorkbookColumn<Row>, rows: readonly Row[]) =>
  width ??
  Math.min(
    rows
      .slice(0, 500)
      .reduce((most, row) => Math.max(most, String(value(row) ?? '').length), header.length) + 2,
    50,
  )

/** Writes an XLSX file with real numbers and dates, and a header that stays in view. */
export async function writeWorkbook(sheets: readonly WorkbookSheet<unknown>[]): Promise<Blob> {
  const { default: write } = await import('write-excel-file/universal')
  const names = sheetNames(sheets.map(({ name }) => name))
  const file = write(
    sheets.map(({ columns, rows, above = [], headerLook }, i) => ({
      sheet: names[i],
      data: [
        ...above.map((texts, line) =>
          [texts].flat().map((text, cell) => ({
            value: text,
            type: String,
            ...(line + cell === 0 && { fontWeight: 'bold', fontSize: 14 }),
          })),
        ),
        columns.map((column) => ({
          ...header,
          value: column.header,
          type: String,
          ...(rows.some((row) => typeof column.value(row) === 'number') && {
            align: 'right' as const,
          }),
          ...(headerLook && styleOf(headerLook)),
        })),
        ...rows.map((row) => columns.map((column) => cellOf(column, row))),
      ] as SheetData,
      columns: columns.map((column) => ({ width: widthOf(column, rows) })),
      stickyRowsCount: above.length + 1,
    })),
  )
  return file.toBlob()
}
