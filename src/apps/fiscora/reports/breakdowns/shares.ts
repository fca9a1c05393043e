import { percentOfWhole } from '#lib/number.ts'
import { total } from '#lib/reports/balances.ts'
import type { CellValue, ColumnSpec } from '#lib/reports/workbook.ts'
import type { ReportRow, ReportSheetSpec } from '../kit/ReportSheet.tsx'

interface ShareSheet<Row> {
  name: string
  columns: ColumnSpec[]
  /** The heading of the last column: each row's part of the whole. */
  share: string
  rows: readonly Row[]
  cells: (row: Row) => CellValue[]
  behind?: (row: Row) => ReportRow['behind']
}

/** Rows that make up a whole, each with its part in percent, and their total. */
export function shareSheet<Row extends { total: number }>({
  name,
  columns,
  share,
  rows,
  cells,
  behind,
}: ShareSheet<Row>): ReportSheetSpec {
  const whole = total(rows.map((row) => row.total))
  return {
    name,
    autoFilter: true,
    zebra: true,
    columns: [...columns, { header: share, kind: 'percent', width: 16 }],
    rows: [
      ...rows.map((row) => ({
        kind: 'data' as const,
        cells: [...cells(row), percentOfWhole(row.total, whole)],
        ...(behind && { behind: behind(row) }),
      })),
      {
        kind: 'total',
        autoSum: true,
        cells: ['Total', ...columns.slice(1).map(() => null), whole > 0 ? 100 : 0],
      },
    ],
  }
}
