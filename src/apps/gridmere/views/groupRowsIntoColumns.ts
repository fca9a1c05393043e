import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  isEmptyCell,
  optionOf,
} from '#lib/databases/model.ts'
import { readList, readObject } from '#lib/read.ts'

export interface BoardColumn {
  id: string
  label: string
  color?: string
  /** In the order of the rows given. */
  rowIds: string[]
}

export const uncategorized = '__uncategorized__'

/**
 * A column for each option of a property, with the rows that have it. The others stand in a column of their
 * own, first unless an order says otherwise.
 */
export function groupRowsIntoColumns(
  rows: readonly DatabaseRow[],
  property: DatabaseProperty,
  columnOrder: readonly string[] = [],
): BoardColumn[] {
  const columns = readList(optionOf(property, 'options')).map((option): BoardColumn => {
    const { id, name, color } = readObject(option) as Record<string, string | undefined>
    return { id: id ?? '', label: name || id || 'Unknown', color, rowIds: [] }
  })
  const byId = new Map(columns.map((column) => [column.id, column]))
  const rest: BoardColumn = { id: uncategorized, label: 'No Status', rowIds: [] }
  for (const row of rows) {
    const cell = cellOf(row, property.id)
    const column = isEmptyCell(cell) || Array.isArray(cell) ? undefined : byId.get(String(cell))
    ;(column ?? rest).rowIds.push(row.id)
  }
  const all = rest.rowIds.length > 0 ? [rest, ...columns] : columns
  const named = columnOrder.flatMap((id) => all.find((column) => column.id === id) ?? [])
  return [...named, ...all.filter((column) => !named.includes(column))]
}
