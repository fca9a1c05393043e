import {
  type Cells,
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  isEmptyCell,
  type LinkedTables,
  type SelectOption,
  selectOptions,
} from '#lib/databases/model.ts'
import { ownWriting } from '#lib/databases/ownWriting.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'
import { isFormulaError } from '#lib/formula/values.ts'
import { readObject } from '#lib/read.ts'
import { newOption } from './selectOptions.ts'

export interface Conversion {
  /** The column's settings, with options for the texts that become choices. */
  options: Cells
  cells: Map<string, Cells>
  /** Cells that the new type can't read. They keep what stands there. */
  unread: number
}

/** More choices than anyone could choose from. */
const mostOptions = 200

const isChoice = (type: string) => type === 'select' || type === 'multiselect'
const isComputed = (type: string) => type === 'formula' || type === 'rollup'

/** What a column's cells become when it gets another type: the same to the eye where that can be. */
export function convertColumn(
  before: DatabaseProperty,
  type: string,
  options: Cells,
  rows: readonly DatabaseRow[],
  linked: LinkedTables,
): Conversion {
  const cells = new Map<string, Cells>()
  // Results aren't stored, and what stood in the cells before comes back with the old type.
  if (type === before.type || isComputed(type)) return { options, cells, unread: 0 }
  const seen = (value: unknown) =>
    typeof value === 'number' ? ownWriting.plainNumber(value) : cellText(before, value, linked)
  const filled = rows.filter((row) => {
    const value = cellOf(row, before.id)
    return !isEmptyCell(value) && !isFormulaError(value)
  })

  let settings = options
  if (isChoice(type)) {
    const list: SelectOption[] = [...selectOptions({ ...before, type, options })]
    const known = new Set(list.map(({ name }) => name.toLowerCase()))
    for (const row of filled) {
      const text = seen(cellOf(row, before.id)).trim()
      for (const name of type === 'multiselect' ? text.split(',') : [text]) {
        const key = name.trim().toLowerCase()
        if (!key || known.has(key) || list.length >= mostOptions) continue
        known.add(key)
        list.push(newOption(name.trim(), list.length))
      }
    }
    settings = { ...options, options: list }
  }

  const after = { ...before, type, options: settings }
  const read = ownWriting.readerFor(filled.map((row) => [seen(cellOf(row, before.id))]))
  let unread = 0
  for (const row of filled) {
    const value = cellOf(row, before.id)
    const next =
      isChoice(type) && isChoice(before.type) ? chosen(value, type) : read(after, seen(value))
    if (next === undefined) unread += 1
    else if (JSON.stringify(next) !== JSON.stringify(readObject(row.data)[before.id])) {
      cells.set(row.id, { [before.id]: next })
    }
  }
  return { options: settings, cells, unread }
}

/** One choice and a list of them hold the same ids. */
const chosen = (value: unknown, type: string) => {
  const ids = Array.isArray(value) ? value : [value]
  return type === 'select' ? (ids[0] ?? null) : ids
}
