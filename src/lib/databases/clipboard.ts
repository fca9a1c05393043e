import { readCsvLines } from '#lib/csv.ts'
import { readList, readObject } from '#lib/read.ts'
import { escapeHtml } from '#lib/text.ts'
import {
  type Cells,
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  type LinkedTables,
  optionOf,
  selectOptions,
} from './model.ts'
import { ownWriting } from './ownWriting.ts'
import { cellText, readCell } from './propertyTypes.ts'

const quoted = (text: string) => (/["\t\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)

/** Cells as other programs take them. */
export const writeTabs = (rows: readonly (readonly string[])[]): string =>
  rows.map((row) => row.map(quoted).join('\t')).join('\n')

/** Puts copied cells where other programs find them: as a table, and as text for those that know none. */
export function putOnClipboard(clipboard: DataTransfer, text: string): void {
  clipboard.setData('text/plain', text)
  const cells = readTabs(text)
  if (cells.length === 1 && cells[0]!.length === 1) return
  const rows = cells.map((row) => row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join(''))
  clipboard.setData('text/html', `<table><tr>${rows.join('</tr><tr>')}</tr></table>`)
}

export function readTabs(text: string): string[][] {
  const rows = readCsvLines(text, '\t')
  // Spreadsheets end their last line as well.
  if (rows.length > 1 && rows.at(-1)?.join('') === '') rows.pop()
  return rows
}

export interface Pasted {
  /** The cells of each row that is there already. */
  changes: Map<string, Cells>
  /** Rows for what reaches beyond the last one. */
  added: Cells[]
  /** Texts that mean nothing in their column. */
  unread: number
}

/** What one text of a block means in its column; nothing where it can't be read. */
type ReadPasted = (
  property: DatabaseProperty,
  text: string,
  at: { row: number; column: number },
) => unknown

/**
 * Lays a block of texts over a table, from a row and a column on. What a computed column would get is left
 * out; what a column can't read leaves its cell as it was.
 */
export function pasteCells(
  block: readonly (readonly string[])[],
  rows: readonly DatabaseRow[],
  properties: readonly DatabaseProperty[],
  from: { row: number; column: number },
  read: ReadPasted = (property, text) => readCell(property, text),
): Pasted {
  const pasted: Pasted = { changes: new Map(), added: [], unread: 0 }
  for (const [index, line] of block.entries()) {
    const cells: Cells = {}
    for (const [offset, text] of line.entries()) {
      const property = properties[from.column + offset]
      if (!property || property.type === 'formula' || property.type === 'rollup') continue
      const value = read(property, text, { row: index, column: offset })
      if (value !== undefined) cells[property.id] = value
      else if (text.trim()) pasted.unread += 1
    }
    const row = rows[from.row + index]
    if (!row) pasted.added.push(cells)
    else if (Object.keys(cells).length) pasted.changes.set(row.id, cells)
  }
  return pasted
}

const colors = ['blue', 'green', 'orange', 'purple', 'pink', 'yellow', 'red', 'brown', 'gray']

/** A new option in a colour that the others leave free. */
export const newOption = (name: string, others: number) => ({
  id: crypto.randomUUID(),
  name: name.trim(),
  color: colors[others % colors.length]!,
})

/** The column with options for the names that it doesn't know yet; the same one where it knows them all. */
export function withNames<Property extends DatabaseProperty>(
  property: Property,
  texts: readonly string[],
): Property {
  const isMulti = property.type === 'multiselect'
  if (!isMulti && property.type !== 'select') return property
  const known = new Set(selectOptions(property).map(({ name }) => name.toLowerCase()))
  const stored = readList(optionOf(property, 'options'))
  const options = [...stored]
  for (const text of texts.flatMap((each) => (isMulti ? each.split(',') : [each]))) {
    const name = text.trim()
    if (!name || known.has(name.toLowerCase())) continue
    known.add(name.toLowerCase())
    options.push(newOption(name, options.length))
  }
  if (options.length === stored.length) return property
  return { ...property, options: { ...readObject(property.options), options } }
}

/** A number goes with all its digits and no grouping, as the reader's other programs take it. */
function copiedText(property: DatabaseProperty, cell: unknown, linked: LinkedTables): string {
  if (typeof cell !== 'number' || property.type !== 'number')
    return cellText(property, cell, linked)
  return `${ownWriting.plainNumber(cell)}${optionOf(property, 'format') === 'percent' ? '%' : ''}`
}

/** What copying a block of cells gives. */
export const copyCells = (
  rows: readonly DatabaseRow[],
  properties: readonly DatabaseProperty[],
  linked: LinkedTables,
) =>
  writeTabs(
    rows.map((row) =>
      properties.map((property) => copiedText(property, cellOf(row, property.id), linked)),
    ),
  )
