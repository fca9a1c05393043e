import type { CellLook, Table } from './paper.ts'

/** Whether a cell before this one in its row reaches over it. */
export const isCovered = (row: readonly (CellLook | undefined)[] = [], column: number): boolean =>
  row.slice(0, column).some((look, i) => i + (look?.span ?? 1) > column)

/** The places, as "column,row", over which a cell above reaches. */
export function placesBelow(cells: Table['cells'] = []): Set<string> {
  const places = new Set<string>()
  cells.forEach((row, y) => {
    row.forEach((look, x) => {
      for (let down = 1; down < (look?.rows ?? 1); down += 1) {
        for (let right = 0; right < (look?.span ?? 1); right += 1) {
          places.add(`${x + right},${y + down}`)
        }
      }
    })
  })
  return places
}

/** The table as its columns are measured: a text over several of them makes none wider. */
export const withoutSpans = (table: Table): Table => ({
  ...table,
  columns: table.columns.map((column) =>
    (column.span ?? 1) > 1 ? { ...column, title: '' } : column,
  ),
  rows: table.rows.map((row, y) =>
    row.map((words, x) => ((table.cells?.[y]?.[x]?.span ?? 1) > 1 ? '' : words)),
  ),
})
