import { cn } from '#core/ui/cn.ts'
import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportDateRange } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useSubCustomerRollup } from './operationsQueries.ts'
import { SummaryLine } from './SummaryLine.tsx'

const headers = ['Sub-customers', 'Invoiced', 'Paid', 'Outstanding']

export default function SubCustomerRollupReport() {
  const { range, setRange } = useReportPeriod()
  const { money } = useFinanceFormats()
  const { from, to } = tidyPeriod(range)
  return (
    <ReportPage
      query={useSubCustomerRollup(range)}
      controls={<ReportDateRange value={range} onChange={setRange} />}
      emptyText="No sub-customer activity in this period"
      csv={({ rows }) => ({
        filename: 'top-sub-customers.csv',
        rows,
        first: [
          'parent_name',
          'sub_count',
          'combined_invoiced',
          'combined_paid',
          'combined_outstanding',
        ],
      })}
      report={({ rows }) => ({
        filename: `top-sub-customers-${to ?? 'all'}`,
        title: 'Top Sub-Customers (Parent Rollup)',
        subtitle: periodSubtitle(from, to),
        sheets: [
          sheetFromRows(
            'Top Sub-Customers',
            [
              { header: 'Parent customer', width: 36 },
              { header: 'Sub-customers', kind: 'qty' },
              { header: 'Invoiced', kind: 'money' },
              { header: 'Paid', kind: 'money' },
              { header: 'Outstanding', kind: 'money' },
            ],
            rows.map((row) => [
              row.parent_name,
              row.sub_count,
              row.combined_invoiced,
              row.combined_paid,
              row.combined_outstanding,
            ]),
            {
              totalRow: true,
              note: 'Sub-customer activity rolled up to parent accounts (parents include their own invoices).',
            },
          ),
        ],
      })}
      summary={({ rows, parentCount }) => (
        <SummaryLine
          figures={{
            'Parent accounts': parentCount,
            'Top invoiced': money(rows[0]?.combined_invoiced ?? 0),
          }}
        />
      )}
    >
      {({ rows }) => (
        <ReportCard title="Top parent customers (rolled up from sub-customers)">
          <ReportTable
            headers={['Parent customer', ...headers.map((label) => ({ label, right: true }))]}
          >
            {rows.map((row) => (
              <tr key={row.parent_id} className="hover:bg-muted">
                <ReportTableCell className="font-medium">{row.parent_name}</ReportTableCell>
                <ReportTableCell mono right>
                  {row.sub_count}
                </ReportTableCell>
                <ReportTableCell mono right className="font-semibold">
                  {money(row.combined_invoiced)}
                </ReportTableCell>
                <ReportTableCell mono right className="text-success">
                  {money(row.combined_paid)}
                </ReportTableCell>
                <ReportTableCell
                  mono
                  right
                  className={cn(row.combined_outstanding > 0 && 'text-warning')}
                >
                  {money(row.combined_outstanding)}
                </ReportTableCell>
              </tr>
            ))}
          </ReportTable>
        </ReportCard>
      )}
    </ReportPage>
  )
}
