/** Comma-separated files: written so that spreadsheets take them as they are, read as they come. */
import { sum } from './number.ts'

export type CsvCell = string | number | boolean | null | undefined

export interface CsvStyle {
  quoteAll?: boolean
  lineEnd?: '\n' | '\r\n'
  /** Some spreadsheets read UTF-8 only behind this mark. */
  byteOrderMark?: boolean
}

const number = /^[+-]?[\d.,]*%?$/

/**
 * Spreadsheets run a cell that begins with one of these characters as a formula. An apostrophe
 * in front keeps text a text; numbers stay numbers. A text with such an apostrophe of its own gets another.
 */
export const disarm = (text: string) =>
  /^'*[=+\-@\t\r]/.test(text) && !number.test(text) ? `'${text}` : text

export function writeCsv(rows: readonly (readonly CsvCell[])[], style: CsvStyle = {}): string {
  const cell = (value: CsvCell) => {
    const text = typeof value === 'string' ? disarm(value) : String(value ?? '')
    return style.quoteAll || /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
  const lines = rows.map((row) => row.map(cell).join(','))
  return (style.byteOrderMark ? '\uFEFF' : '') + lines.join(style.lineEnd ?? '\n')
}

const delimiters = [',', ';', '\t', '|'] as const

/** The character that parts the first lines' cells; text in quotes doesn't count. */
export function detectDelimiter(text: string): string {
  const sample = text.slice(0, 20_000).replace(/"[^"]*"/g, '')
  const lines = sample
    .split(/\r\n|\r|\n/)
    .filter(Boolean)
    .slice(0, 5)
  const count = (line: string, delimiter: string) => line.split(delimiter).length - 1
  const total = (delimiter: string) => sum(lines.map((line) => count(line, delimiter)))
  // Tags in a cell may be parted more often than the cells are, but not equally often in every line.
  const even = delimiters.filter((delimiter) => {
    const first = count(lines[0] ?? '', delimiter)
    return first > 0 && lines.every((line) => count(line, delimiter) === first)
  })
  return (even.length > 0 ? even : delimiters).reduce((best, next) =>
    total(next) > total(best) ? next : best,
  )
}

/** The rows of a file, blank lines left out. */
export const readCsv = (file: string, delimiter?: string): string[][] =>
  readCsvLines(file, delimiter).filter((row) => row.length > 1 || row[0])

/**
 * The same with its blank lines, for those who name rows by their number. A quote that nothing closes
 * belongs to the text, so that one stray character doesn't swallow the rest of the file.
 */
export function readCsvLines(file: string, delimiter?: string): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  scanCsv(file, delimiter, (value, { isLast }) => {
    row.push(/^'+[=+\-@\t\r]/.test(value) ? value.slice(1) : value)
    if (!isLast) return
    rows.push(row)
    row = []
  })
  return rows
}

/** Where a cell stands, its quotes included. */
export interface CellPlace {
  from: number
  to: number
  /** Ends its row. */
  isLast: boolean
}

/** Goes through the cells of a file as they are written, each with its place. */
export function scanCsv(
  file: string,
  delimiter: string | undefined,
  onCell: (value: string, place: CellPlace) => void,
): void {
  const mark = delimiter ?? detectDelimiter(file.replace(/^\uFEFF/, ''))
  const ends = `\\${mark}\\r\\n`
  const cell = new RegExp(`"([^"]*(?:""[^"]*)*)"(?=[${ends}]|$)|([^${ends}]*)`, 'y')
  cell.lastIndex = file.startsWith('\uFEFF') ? 1 : 0
  while (cell.lastIndex <= file.length) {
    const from = cell.lastIndex
    const [, quoted, plain = ''] = cell.exec(file) ?? []
    const to = cell.lastIndex
    const isLast = file[to] !== mark
    onCell(quoted?.replaceAll('""', '"') ?? plain, { from, to, isLast })
    cell.lastIndex = to + (isLast && file.startsWith('\r\n', to) ? 2 : 1)
  }
}

/** With the names of the columns bare, and every value in quotes. */
export const writeQuotedCsv = (
  headers: readonly string[],
  rows: readonly (readonly CsvCell[])[],
): string =>
  [headers.join(','), ...(rows.length > 0 ? [writeCsv(rows, { quoteAll: true })] : [])].join('\n')
