import type { CellLook, Table } from './paper.ts'

/** Whether a cell before this one in its row reaches over it. */
export const isCovered = (row: readonly (CellLook | undefined)[] = [], column: number): boolean =>
  row.slice(0, column).some((look, i) => i + (look?.span ?? 1) > column)

/** The table as its columns are measured: a text over several of them makes none wider. */
export const withoutSpans = (table: Table): Table => ({
  ...table,
  rows: table.rows.map((row, y) =>
    row.map((words, x) => ((table.cells?.[y]?.[x]?.span ?? 1) > 1 ? '' : words)),
  ),
})
