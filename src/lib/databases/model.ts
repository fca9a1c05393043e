import { readList, readObject, readText } from '#lib/read.ts'

/** A column, as far as rules need it. Stored records fit as they are. */
export interface DatabaseProperty {
  id: string
  name: string
  type: string
  options?: unknown
  is_title?: boolean
}

/** Values by the ids of their columns. */
export type Cells = Record<string, unknown>

/** Cells stand in `data` under the ids of their properties. */
export interface DatabaseRow {
  id: string
  data: unknown
}

export interface SelectOption {
  id: string
  name: string
  color: string
}

/** A table that relations point to. */
export interface LinkedTable {
  name?: string
  properties: readonly DatabaseProperty[]
  rows: readonly DatabaseRow[]
}

/** Loaded tables by the ids of their databases; one that is still loading or failed isn't there. */
export type LinkedTables = ReadonlyMap<string, LinkedTable>

export const cellOf = (row: DatabaseRow, propertyId: string): unknown =>
  (row.data as Record<string, unknown> | null)?.[propertyId]

/** No value, a cleared one, or an emptied text. */
export const isEmptyCell = (cell: unknown): boolean =>
  cell === undefined || cell === null || cell === ''

/** Whether nobody has written anything in a row, as in those that a new table begins with. */
export const isBlankRow = ({ data }: DatabaseRow): boolean => {
  for (const cell of Object.values(readObject(data))) {
    if (!isEmptyCell(cell) && cell !== false && !(Array.isArray(cell) && cell.length === 0))
      return false
  }
  return true
}

export const optionOf = (property: DatabaseProperty, key: string): unknown =>
  readObject(property.options)[key]

/** The title column where one is needed. */
export const titleProperty = (
  properties: readonly DatabaseProperty[],
): DatabaseProperty | undefined => properties.find(({ is_title }) => is_title)

interface Choices {
  list: SelectOption[]
  /** By id, and by name: files that came in may have left names in the cells. */
  byKey: Map<unknown, SelectOption>
}

const known = new WeakMap<object, Choices>()

function choicesOf(property: DatabaseProperty): Choices {
  const options = readObject(property.options)
  const before = known.get(options)
  if (before) return before
  const list = readList(options.options).map((value) => {
    const { id, name, color } = readObject(value)
    return { id: readText(id, ''), name: readText(name, ''), color: readText(color, 'gray') }
  })
  const byKey = new Map<unknown, SelectOption>()
  for (const option of list) if (!byKey.has(option.name)) byKey.set(option.name, option)
  for (const option of list) byKey.set(option.id, option)
  const choices = { list, byKey }
  known.set(options, choices)
  return choices
}

export const selectOptions = (property: DatabaseProperty): readonly SelectOption[] =>
  choicesOf(property).list

export const findOption = (property: DatabaseProperty, value: unknown): SelectOption | undefined =>
  choicesOf(property).byKey.get(value)

const places = new WeakMap<readonly { id: string }[], Map<string, number>>()

/** Where each row stands, looked up once per list. */
export function rowPlaces(rows: readonly { id: string }[]): ReadonlyMap<string, number> {
  let found = places.get(rows)
  if (!found) {
    found = new Map(rows.map((row, index) => [row.id, index]))
    places.set(rows, found)
  }
  return found
}

/** Says that two lists hold the same rows at the same places, so that they are looked up once for both. */
export function sharePlaces(
  known: readonly { id: string }[],
  next: readonly { id: string }[],
): void {
  const found = places.get(known)
  if (found) places.set(next, found)
}

/** The name of a linked row. */
export function rowTitle({ properties, rows }: LinkedTable, rowId: string): string {
  const property = titleProperty(properties)
  const row = rows[rowPlaces(rows).get(rowId) ?? -1]
  const title = property && row && cellOf(row, property.id)
  return title ? String(title) : 'Untitled'
}
