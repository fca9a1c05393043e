import { copyCells, pasteCells, readTabs, withNames } from '#lib/databases/clipboard.ts'
import { type Cells, cellOf, type LinkedTables, optionOf } from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import type {
  NewProperty,
  PropertyPatch,
  PropertyRecord,
  RowRecord,
} from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import { describeColumn } from '../io/planImport.ts'
import type { Block } from './cellMoves.ts'

/** What was copied here last: its exact values, which the clipboard's text shortens and rounds. */
export interface Copied {
  text: string
  columns: readonly PropertyRecord[]
  cells: readonly (readonly unknown[])[]
}

export function copyBlock(
  rows: readonly RowRecord[],
  columns: readonly PropertyRecord[],
  linked: LinkedTables,
): Copied {
  return {
    text: copyCells(rows, columns, linked),
    columns,
    cells: rows.map((row) => columns.map(({ id }) => cellOf(row, id) ?? null)),
  }
}

/** Whether a value fits another column as it is: choices only mean something among their own options. */
function isAlike(from: PropertyRecord, to: PropertyRecord): boolean {
  if (from.id === to.id) return true
  const isChoice = ['select', 'multiselect', 'relation'].includes(from.type)
  const texts = new Set(['text', 'title'])
  return (from.type === to.type && !isChoice) || (texts.has(from.type) && texts.has(to.type))
}

const isComputed = ({ type }: PropertyRecord) => type === 'formula' || type === 'rollup'

/** More than anyone lays out side by side: it was no table that was copied. */
const mostNewColumns = 200

export interface PlannedPaste {
  cells: Map<string, Cells>
  /** Cells of new rows, for what reaches beyond the last one. */
  added: Cells[]
  /** New columns, for what reaches beyond the last one. */
  columns: NewProperty[]
  /** Columns that get options for names they didn't know. */
  properties: Record<string, PropertyPatch>
  unread: number
  block: Block
}

/** Lays the clipboard over a selection, which it fills where it goes into it a whole number of times. */
export function planPaste(
  text: string,
  copied: Copied | undefined,
  rows: readonly RowRecord[],
  columns: readonly PropertyRecord[],
  block: Block,
  /** Hidden columns too. */
  properties: readonly PropertyRecord[] = columns,
): PlannedPaste {
  const lines = readTabs(text)
  // Not with Math.max(...): a call takes fewer arguments than a paste may have lines.
  const widest = (sizeOf: (line: string[]) => number) =>
    lines.reduce((most, line) => Math.max(most, sizeOf(line)), 0)
  const [height, width] = [
    lines.length,
    Math.max(
      widest((line) => line.length),
      1,
    ),
  ]
  const timesOf = (room: number, size: number) => (room % size === 0 ? room / size : 1)
  const down = timesOf(block.bottom - block.top + 1, height)
  const across = timesOf(block.right - block.left + 1, width)
  const texts = Array.from({ length: height * down }, (_, row) =>
    Array.from(
      { length: width * across },
      (_, column) => lines[row % height]![column % width] ?? '',
    ),
  )
  // Some systems hand line breaks back in their own way.
  const isOwn = copied?.text.replaceAll('\r\n', '\n') === text.replaceAll('\r\n', '\n')
  const own = isOwn ? copied : undefined
  const read = ownWriting.readerFor(lines)

  // Some programs end each line with empty cells.
  const reach = widest((line) => line.findLastIndex(Boolean) + 1)
  const wide = Math.min(block.left + reach - columns.length, mostNewColumns)
  const how = wide > 0 ? ownWriting.conventionsOf(lines) : undefined
  const last = properties.reduce((most, { position }) => Math.max(most, position), -1)
  const more = Array.from({ length: Math.max(wide, 0) }, (_, n): NewProperty => {
    const place = columns.length + n
    const source = own?.columns[(place - block.left) % width]
    const name = `Column ${properties.length + n + 1}`
    const isKept = source && !isComputed(source) && source.type !== 'relation'
    const { type, options } = isKept
      ? source
      : describeColumn(
          texts.map((line) => line[place - block.left]!),
          name,
          how!,
        )
    return {
      id: crypto.randomUUID(),
      name,
      type,
      options: readObject(options),
      position: last + 1 + n,
      is_title: false,
    }
  })
  const all = [...columns, ...(more as PropertyRecord[])]

  const patches: Record<string, PropertyPatch> = {}
  const known = all.map((column, index) => {
    const offset = index - block.left
    if (offset < 0 || offset >= width * across) return column
    const source = own?.columns[offset % width]
    if (source && isAlike(source, column)) return column
    const next = withNames(
      column,
      texts.map((line) => line[offset]!),
    )
    const options = { options: optionOf(next, 'options') }
    if (next !== column && index < columns.length) patches[column.id] = { options }
    return next
  })
  const { changes, added, unread } = pasteCells(
    texts,
    rows,
    known,
    { row: block.top, column: block.left },
    (property, each, at) => {
      const source = own?.columns[at.column % width]
      const isExact = source && isAlike(source, property as PropertyRecord) && !isComputed(source)
      return isExact ? own!.cells[at.row % height]![at.column % width] : read(property, each)
    },
  )
  const right = Math.min(block.left + width * across, all.length) - 1
  const pasted = { ...block, bottom: block.top + height * down - 1, right }
  return { cells: changes, added, columns: more, properties: patches, unread, block: pasted }
}
