import { read, SSF, set_cptable, utils, type WorkBook, type WorkSheet } from '@e965/xlsx'
import * as codePages from '@e965/xlsx/dist/cpexcel.full.mjs'
import { detectDelimiter, readCsvLines } from '#lib/csv.ts'
import { type Cell, isBlankRow, type Sheet, type TableFile } from './cells.ts'
import { decodeText } from './decodeText.ts'

// Workbooks from before 2000 name the alphabet that their texts are written in.
set_cptable(codePages)

const startsWith = (bytes: Uint8Array, ...start: number[]) =>
  start.every((byte, i) => bytes[i] === byte)

const isZip = (bytes: Uint8Array) => startsWith(bytes, 0x50, 0x4b)
const isOldWorkbook = (bytes: Uint8Array) =>
  startsWith(bytes, 0xd0, 0xcf, 0x11, 0xe0) || (startsWith(bytes, 0x09) && bytes[2] === 0x04)

/** How banks hand statements to other programs. Their online banking exports the same as a table. */
const bankFormats = [
  ['OFX', /^\s*(OFXHEADER:|<\?OFX|<OFX>)/i],
  ['MT940', /^:(20|25|28C|60F):/m],
  ['CAMT', /urn:iso:std:iso:20022:tech:xsd:camt\./],
] as const

/**
 * Reads a CSV, XLSX or XLS file by what it holds, whatever it is called. It takes seconds for a large
 * file: a page calls `openTableFile`, which does this beside the window.
 */
export function readTableFile(bytes: Uint8Array, name: string): TableFile {
  const isWorkbook = isZip(bytes) || isOldWorkbook(bytes)
  if (!isWorkbook && /\.xlsx$/i.test(name)) {
    throw new Error(
      'This is no Excel workbook, though its name says so. Save it as XLSX or CSV anew.',
    )
  }
  const text = isWorkbook ? '' : decodeText(bytes)
  const format = bankFormats.find(([, signs]) => signs.test(text.slice(0, 2000)))?.[0]
  if (format) throw new Error(`This is a bank’s ${format} file. Have the bank export it as CSV.`)
  // Many programs save a web page or an XML document as ".xls".
  if (isWorkbook || /^\s*<(\?xml|!doctype|html|table|meta)/i.test(text)) {
    return { name, sheets: readSheets(isWorkbook ? bytes : text) }
  }
  // Only pictures, programs and the like hold such a character.
  if (text.includes('\0')) throw new Error('This is no table: choose a CSV, XLSX or XLS file.')
  // Some spreadsheets name the delimiter in a line of its own.
  const [line, named] = /^sep=(.)(?=\r?\n)/i.exec(text) ?? []
  const body = text.slice(line?.length ?? 0)
  const delimiter = named ?? detectDelimiter(body)
  const rows = withoutBlankEnd(readCsvLines(body, delimiter))
  return { name, delimiter, sheets: [{ name: name.replace(/\.\w+$/, ''), rows }] }
}

function readSheets(source: Uint8Array | string): Sheet[] {
  let book: WorkBook
  try {
    book = read(source, {
      type: typeof source === 'string' ? 'string' : 'array',
      dense: true,
      cellNF: true,
      cellHTML: false,
      cellFormula: false,
      // Texts stay texts: the library would make 15 of "1,5".
      raw: true,
    })
  } catch (cause) {
    const isLocked = cause instanceof Error && /password|encrypt/i.test(cause.message)
    throw new Error(
      isLocked
        ? 'This workbook is protected by a password. Save a copy without one.'
        : 'This workbook is damaged or of an unknown kind.',
      { cause },
    )
  }
  const date1904 = Boolean(book.Workbook?.WBProps?.date1904)
  return book.SheetNames.flatMap((name) => {
    const sheet = book.Sheets[name]
    return sheet && sheet['!type'] !== 'chart' ? [{ name, rows: readRows(sheet, date1904) }] : []
  })
}

type StoredCell = NonNullable<NonNullable<WorkSheet['!data']>[number]>[number]

function readRows(sheet: WorkSheet, date1904: boolean): Cell[][] {
  // Rows and cells that were never filled are holes in these lists.
  const rows = Array.from(sheet['!data'] ?? [], (row) =>
    Array.from(row ?? [], (cell) => readCell(cell, date1904)),
  )
  // A cell that reaches over several rows says something of each of them.
  for (const { s: start, e: end } of sheet['!merges'] ?? []) {
    const value = rows[start.r]?.[start.c]
    if (value === undefined || value === '') continue
    for (let row = start.r + 1; row <= Math.min(end.r, rows.length - 1); row += 1) {
      const cells = rows[row]!
      while (cells.length <= start.c) cells.push('')
      cells[start.c] = value
    }
  }
  return withoutBlankEnd(rows)
}

function readCell(cell: StoredCell | undefined, date1904: boolean): Cell {
  if (!cell || cell.t === 'z') return ''
  if (cell.t !== 'n' || typeof cell.v !== 'number') return String(cell.w ?? cell.v ?? '')
  const text = cell.w ?? utils.format_cell(cell)
  const isDate = typeof cell.z === 'string' && SSF.is_date(cell.z)
  if (!isDate) return { text, number: cell.v }
  // A time without a day is what it says: nobody knows it as the part of a day that is stored. Hours that are
  // counted, as in 36:00, are no day either.
  const format = cell.z as string
  if (/\[[hms]+\]/i.test(format)) return text
  if (cell.v < 1 && cell.v > 0) return /[yd]/i.test(format) ? SSF.format('hh:mm', cell.v) : text
  if (cell.v < 1) return { text, number: cell.v }
  const { y, m, d, H, M, S } = SSF.parse_date_code(cell.v, { date1904 })
  const two = (part: number) => String(Math.floor(part)).padStart(2, '0')
  const day = `${String(y).padStart(4, '0')}-${two(m)}-${two(d)}`
  return {
    text: text === String(cell.v) ? dateText(cell.v, format, day) : text,
    date: H || M || S ? `${day}T${two(H)}:${two(M)}:${two(S)}` : day,
  }
}

/** The library takes the points of "dd.mm.yyyy" for decimal ones, and gives up. */
function dateText(value: number, format: string, day: string): string {
  try {
    return SSF.format(format.replace(/(?<=[dmy])\./gi, '\\.'), value)
  } catch {
    return day
  }
}

/** Formatted but empty rows may go on to the millionth one. */
function withoutBlankEnd(rows: Cell[][]): Cell[][] {
  return rows.slice(0, rows.findLastIndex((row) => !isBlankRow(row)) + 1)
}
