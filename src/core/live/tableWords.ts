/*
 * Puts ids and values of a table into words for people. Rows, columns and cells are all looked up
 * in the properties and rows passed in, which are read anew at each call.
 */
import { type DatabaseProperty, type LinkedTables, rowTitle } from '#lib/databases/model.ts'
import { cellText } from '#lib/databases/propertyTypes.ts'

/** How `KeptNotices` names what stands in a notes or sheets table. */
export function tableWords(
  properties: readonly DatabaseProperty[],
  rows: Parameters<typeof rowTitle>[0]['rows'],
  linked: LinkedTables,
) {
  const columnOf = (id: string) => properties.find((each) => each.id === id)
  return {
    field: 'cell',
    nameOf: (rowId: string) => rowTitle({ properties, rows }, rowId),
    labelOf: (id: string) => columnOf(id)?.name ?? 'a column that is gone',
    textOf(id: string, value: unknown) {
      const column = columnOf(id)
      // With its column gone, nothing says how to write the value.
      return column ? cellText(column, value, linked) : ''
    },
  }
}
