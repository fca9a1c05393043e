import { cn } from '#core/ui/cn.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { sumsOf, useBackorderAging } from './operationsQueries.ts'

const title = 'Open back-order units bucketed by promise date'

/** The older a promise, the stronger its colour. */
const columns = [
  { label: 'Lines', field: 'open_lines' },
  { label: 'Units', field: 'units_pending', className: 'font-semibold' },
  { label: 'Upcoming', field: 'upcoming' },
  { label: 'Due soon', field: 'due_soon', className: 'text-warning/80' },
  { label: '1–30d late', field: 'late_0_30', className: 'text-warning' },
  { label: '31–60d late', field: 'late_31_60', className: 'text-destructive/80' },
  { label: '60d+ late', field: 'late_60_plus', className: 'font-semibold text-destructive' },
  { label: 'No promise', field: 'no_promise' },
] as const
const fields = columns.map(({ field }) => field)

export default function BackorderAgingReport() {
  return (
    <ReportPage
      query={useBackorderAging()}
      emptyText="No open back-orders"
      csv={(rows) => ({
        filename: 'backorder-aging.csv',
        rows,
        first: [
          'item_name',
          'open_lines',
          'units_pending',
          'upcoming',
          'due_soon',
          'late_0_30',
          'late_31_60',
          'late_60_plus',
          'no_promise',
        ],
      })}
      report={(rows) => ({
        filename: 'backorder-aging',
        title: 'Back-Order Aging',
        subtitle: title,
        sheets: [
          sheetFromRows(
            'Back-Order Aging',
            [
              { header: 'Item', width: 36 },
              ...columns.map(({ label }) => ({ header: label, kind: 'qty' as const })),
            ],
            rows.map((row) => [row.item_name, ...fields.map((field) => row[field])]),
            { totalRow: true },
          ),
        ],
      })}
    >
      {(rows) => {
        const totals = sumsOf(rows, fields)
        return (
          <ReportCard title={title}>
            <ReportTable
              headers={['Item', ...columns.map(({ label }) => ({ label, right: true }))]}
            >
              {rows.map((row) => (
                <tr key={row.item_id} className="hover:bg-muted">
                  <ReportTableCell className="font-medium">{row.item_name}</ReportTableCell>
                  {columns.map(({ field, ...column }) => (
                    <ReportTableCell
                      key={field}
                      mono
                      right
                      className={cn('className' in column && column.className)}
                    >
                      {row[field] || ''}
                    </ReportTableCell>
                  ))}
                </tr>
              ))}
              <tr className="bg-muted font-semibold">
                <ReportTableCell>Total</ReportTableCell>
                {fields.map((field) => (
                  <ReportTableCell key={field} mono right>
                    {totals[field]}
                  </ReportTableCell>
                ))}
              </tr>
            </ReportTable>
          </ReportCard>
        )
      }}
    </ReportPage>
  )
}
