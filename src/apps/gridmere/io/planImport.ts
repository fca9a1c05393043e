import {
  type Cells,
  cellOf,
  type DatabaseProperty,
  isEmptyCell,
  selectOptions,
} from '#lib/databases/model.ts'
import type {
  NewProperty,
  PropertyPatch,
  PropertyRecord,
  RowRecord,
  SheetChange,
} from '#lib/databases/sheetChange.ts'
import { readObject } from '#lib/read.ts'
import { type Cell, isBlankRow, textOf } from '#lib/tables/cells.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import type { RowProblem } from '#lib/tables/records.ts'
import { coerceImportValue, optionFinder } from './coerceImportValue.ts'
import { inferColumnType, scoreHeaderMatch } from './guessColumns.ts'

/** What becomes of a column of the file. */
export interface ImportColumn {
  header: string
  /** An existing column's id, "new", or nothing where it isn't imported. */
  target: string | null
  /** Of a new column. */
  type: string
  options: Cells
}

/** Columns that a file can fill: the others are worked out, or point to something. */
export const isFillable = ({ type }: { type: string }): boolean =>
  !['formula', 'rollup', 'relation', 'attachment'].includes(type)

const money = /\p{Sc}|\b[A-Z]{3}\b/u
const hasTime = (cell: Cell) =>
  typeof cell === 'object' && 'date' in cell ? cell.date.length > 10 : /\d:\d{2}/.test(textOf(cell))

/**
 * The type and settings of a new column. A guess from its first values holds only where the others agree:
 * a postcode would lose its zero, an account number its last digits, and amounts of two currencies their
 * meaning.
 */
export function describeColumn(
  cells: readonly Cell[],
  header: string,
  how: Conventions,
): { type: string; options: Cells } {
  const filled = cells.filter((cell) => textOf(cell))
  const type = inferColumnType(filled.slice(0, 20).map(textOf), header)
  const plain = { type: 'text', options: {} }
  const options: Cells = type === 'date' && filled.some(hasTime) ? { includeTime: true } : {}
  if (type === 'number') {
    const signs = new Set<string>()
    let percents = 0
    for (const cell of filled) {
      const text = textOf(cell)
      const isStored = typeof cell === 'object'
      // As in 007 or +34 612 345 678.
      const isCode = /^(?:[+-]?0\d|\+\d+ \d)/.test(text) || text.replace(/\D/g, '').length > 15
      if (!isStored && isCode) return plain
      const sign = money.exec(text)?.[0]
      if (readNumber(cell, how.decimal) !== undefined) signs.add(sign ?? '')
      if (text.endsWith('%')) percents += 1
    }
    if (signs.size > 1 && !(signs.size === 2 && signs.has(''))) return plain
    const currencySymbol = [...signs].find(Boolean)
    if (currencySymbol) Object.assign(options, { format: 'currency', currencySymbol })
    else if (percents === filled.length && percents > 0) options.format = 'percent'
  }
  const property = { id: '', name: header, type, options }
  const unread = filled.filter((cell) => !coerceImportValue(cell, property, how).isValid)
  return unread.length > filled.length / 20 ? plain : { type, options }
}

/** Pairs headers with the columns that are there, the best ones first; the others become new columns. */
export function matchImport(
  headers: readonly string[],
  properties: readonly DatabaseProperty[],
): (string | null)[] {
  const open = properties.filter(isFillable)
  const pairs = headers.flatMap((header, place) =>
    open.map(({ id, name }) => {
      // A name of a letter or two is part of many others.
      const isTelling = Math.min(header.trim().length, name.trim().length) > 2
      const score = scoreHeaderMatch(header, name)
      return { place, id, score: score === 100 || isTelling ? score : 0 }
    }),
  )
  const targets: (string | null)[] = headers.map((header) =>
    // What a column works out comes back by itself.
    properties.some((each) => !isFillable(each) && each.name === header) ? null : 'new',
  )
  const taken = new Set<string>()
  for (const { place, id, score } of pairs.sort((a, b) => b.score - a.score)) {
    if (score < 80) break
    if (targets[place] !== 'new' || taken.has(id)) continue
    targets[place] = id
    taken.add(id)
  }
  return targets
}

const isBlankRecord = (row: RowRecord) =>
  Object.values(readObject(row.data)).every((cell) => isEmptyCell(cell) || cell === false)

/** A table as it was made, in which nobody has written yet: a file takes its place. */
export const isUntouched = (
  properties: readonly PropertyRecord[],
  rows: readonly RowRecord[],
): boolean =>
  rows.every(isBlankRecord) && properties.map(({ name }) => name).join() === 'Name,Notes,Amount'

export interface ImportReading {
  rows: readonly Cell[][]
  headerRow: number
  columns: readonly ImportColumn[]
  properties: readonly PropertyRecord[]
  conventions: Conventions
}

/** Reads rows of a file into cells, part by part. Options keep their ids from one part to the next. */
export function openImportReading({ columns, properties, conventions }: ImportReading) {
  const targets = columns.flatMap((column, place) => {
    const { target, header, type, options } = column
    if (target === null) return []
    const property = properties.find(({ id }) => id === target)
    const own = { id: crypto.randomUUID(), name: header || `Column ${place + 1}`, type, options }
    const shape: DatabaseProperty = property ?? own
    return [{ place, isNew: !property, shape, choices: optionFinder(selectOptions(shape)) }]
  })
  const cells: Cells[] = []
  /** Places in `cells` of rows with something that can't be read. */
  const flawed = new Set<number>()
  const problems: RowProblem[] = []

  function readRow(row: readonly Cell[], number: number): void {
    if (isBlankRow(row)) return
    const values: Cells = {}
    for (const { place, shape, choices } of targets) {
      const cell = row[place]
      if (cell === undefined) continue
      const { isValid, value, error = '', suggestion } = coerceImportValue(cell, shape, conventions)
      if (!isValid) {
        const reason = suggestion ? `${error}. ${suggestion}` : error
        problems.push({ row: number, field: shape.name, text: textOf(cell), reason })
        flawed.add(cells.length)
      }
      if (value === null) continue
      if (shape.type === 'select') values[shape.id] = choices.find(String(value))
      else if (shape.type === 'multiselect') values[shape.id] = choices.findAll(String(value))
      else values[shape.id] = value
    }
    cells.push(values)
  }
  return { readRow, targets, cells, flawed, problems }
}

export type ReadImport = ReturnType<typeof openImportReading>

interface ImportTarget {
  properties: readonly PropertyRecord[]
  rows: readonly RowRecord[]
  /** New rows behind the others, as `useSheet().data.insertion` gives them. */
  insertion: (index: number, cells: readonly Cells[]) => SheetChange
}

/** The one change that stores an import: its columns, its options and its rows. */
export function importChange(
  { targets, cells, flawed }: ReadImport,
  { properties, rows, insertion }: ImportTarget,
  leaveOutFlawed: boolean,
): SheetChange {
  const isFirst = isUntouched(properties, rows)
  const list = leaveOutFlawed ? cells.filter((_, place) => !flawed.has(place)) : cells
  const last = properties.reduce((most, { position }) => Math.max(most, position), -1)
  const patches: Record<string, PropertyPatch> = {}
  const columns: NewProperty[] = []
  for (const { isNew, shape, choices } of targets) {
    const options = choices.hasNew() ? { options: choices.all } : {}
    if (!isNew && choices.hasNew()) patches[shape.id] = { options }
    if (!isNew) continue
    columns.push({
      id: shape.id,
      name: shape.name,
      type: shape.type,
      options: { ...readObject(shape.options), ...options },
      position: isFirst ? columns.length : last + 1 + columns.length,
      is_title: isFirst && columns.length === 0,
    })
  }
  // Empty rows at the end would part the new ones from the others.
  const end = rows.findLastIndex((row) => !isBlankRecord(row)) + 1
  const removed = rows.slice(end).map(({ id }) => id)
  return {
    ...insertion(rows.length, list),
    ...(columns.length && { columns }),
    ...(Object.keys(patches).length && { properties: patches }),
    ...(removed.length && { removed }),
    ...(isFirst && columns.length && { dropped: properties.map(({ id }) => id) }),
  }
}

/** The cells of one column of a file, below its header. */
export const columnCells = (rows: readonly Cell[][], headerRow: number, place: number): Cell[] =>
  rows.slice(headerRow + 1).flatMap((row) => row[place] ?? [])

export const cellsOf = (row: RowRecord, properties: readonly PropertyRecord[]): unknown[] =>
  properties.map(({ id }) => cellOf(row, id) ?? null)
