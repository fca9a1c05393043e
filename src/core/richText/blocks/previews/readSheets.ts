import { openTableFile } from '#core/tables/openTableFile.ts'
import { isBlankRow, textOf } from '#lib/tables/cells.ts'

export interface SheetPreview {
  name: string
  /** The first rows and columns, as texts. */
  rows: string[][]
  rowCount: number
  columnCount: number
}

export const mostRows = 100
export const mostColumns = 30

/** The beginning of each sheet of a workbook or CSV file. */
export async function readSheets(bytes: ArrayBuffer): Promise<SheetPreview[]> {
  const { sheets } = await openTableFile(new File([bytes], 'Sheet'))
  return sheets.map(({ name, rows }) => {
    const filled = rows.filter((row) => !isBlankRow(row))
    const columnCount = filled.reduce((most, row) => Math.max(most, row.length), 0)
    const width = Math.min(columnCount, mostColumns)
    return {
      name,
      rows: filled
        .slice(0, mostRows)
        .map((row) => Array.from({ length: width }, (_, x) => textOf(row[x]))),
      rowCount: filled.length,
      columnCount,
    }
  })
}
