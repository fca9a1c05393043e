import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportDateRange } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { sumsOf, useCommissionSummary } from './operationsQueries.ts'

const columns = [
  { label: 'Base', field: 'base_amount' },
  { label: 'Commission', field: 'commission_amount', className: 'font-semibold' },
  { label: 'Pending', field: 'pending', className: 'text-warning' },
  { label: 'Approved', field: 'approved', className: 'text-primary' },
  { label: 'Paid', field: 'paid', className: 'text-success' },
] as const
const fields = ['entries', ...columns.map(({ field }) => field)] as const

export default function CommissionSummaryReport() {
  const { range, setRange } = useReportPeriod()
  const { money } = useFinanceFormats()
  const { from, to } = tidyPeriod(range)
  return (
    <ReportPage
      query={useCommissionSummary(range)}
      controls={<ReportDateRange value={range} onChange={setRange} />}
      emptyText="No commission entries in this period"
      csv={(rows) => ({
        filename: 'commission-summary.csv',
        rows,
        first: [
          'name',
          'entries',
          'base_amount',
          'commission_amount',
          'pending',
          'approved',
          'paid',
        ],
      })}
      report={(rows) => ({
        filename: 'commission-summary',
        title: 'Commission Summary by Salesperson',
        subtitle: periodSubtitle(from, to),
        sheets: [
          sheetFromRows(
            'Commission Summary',
            [
              { header: 'Salesperson', width: 32 },
              { header: 'Entries', kind: 'qty' },
              ...columns.map(({ label }) => ({ header: label, kind: 'money' as const })),
            ],
            rows.map((row) => [row.name, ...fields.map((field) => row[field])]),
            { totalRow: true, autoFilter: true, zebra: true },
          ),
        ],
      })}
    >
      {(rows) => {
        const totals = sumsOf(rows, fields)
        const cells = (row: typeof totals) => (
          <>
            <ReportTableCell mono right>
              {row.entries}
            </ReportTableCell>
            {columns.map(({ field, ...column }) => (
              <ReportTableCell
                key={field}
                mono
                right
                className={'className' in column ? column.className : undefined}
              >
                {money(row[field])}
              </ReportTableCell>
            ))}
          </>
        )
        return (
          <ReportCard title="Commission summary by salesperson">
            <ReportTable
              headers={[
                'Salesperson',
                ...['Entries', ...columns.map(({ label }) => label)].map((label) => ({
                  label,
                  right: true,
                })),
              ]}
            >
              {rows.map((row) => (
                <tr key={row.salesperson_id} className="hover:bg-muted">
                  <ReportTableCell className="font-medium">{row.name}</ReportTableCell>
                  {cells(row)}
                </tr>
              ))}
              <tr className="bg-muted font-semibold">
                <ReportTableCell>Total</ReportTableCell>
                {cells(totals)}
              </tr>
            </ReportTable>
          </ReportCard>
        )
      }}
    </ReportPage>
  )
}
