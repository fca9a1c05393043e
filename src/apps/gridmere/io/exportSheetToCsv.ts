import { writeCsv } from '#lib/csv.ts'
import { exportCellText } from './exportCellText.ts'
import type { ExportTable } from './exportSheetToXlsx.ts'

/** A tab as a file for other programs: one header line, days as days, numbers with all their digits. */
export const exportSheetToCsv = ({ columns, rows }: ExportTable): string =>
  writeCsv(
    [
      columns.map(({ name }) => name),
      ...rows.map((cells) => columns.map((column, n) => exportCellText(cells[n], column))),
    ],
    { lineEnd: '\r\n', byteOrderMark: true },
  )
