import { cn } from '#core/ui/cn.ts'
import { percentOfWhole } from '#lib/number.ts'
import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportDateRange } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { type ReturnReasonRow, sumsOf, useReturnReasons } from './operationsQueries.ts'
import { SummaryLine } from './SummaryLine.tsx'

const fields = ['count', 'units_returned', 'restocked_units', 'refund_amount'] as const
type Figures = Pick<ReturnReasonRow, (typeof fields)[number]>

const restockRate = ({ restocked_units, units_returned }: Figures) =>
  percentOfWhole(restocked_units, units_returned)
const cellsOf = (label: string, row: Figures) => [
  label,
  row.count,
  row.units_returned,
  row.restocked_units,
  restockRate(row),
  row.refund_amount,
]

export default function ReturnReasonsReport() {
  const { range, setRange } = useReportPeriod()
  const { money } = useFinanceFormats()
  const { from, to } = tidyPeriod(range)
  return (
    <ReportPage
      query={useReturnReasons(range)}
      controls={<ReportDateRange value={range} onChange={setRange} />}
      emptyText="No returns in this period"
      csv={(rows) => ({
        filename: 'rma-reasons.csv',
        rows,
        first: ['reason', 'count', 'units_returned', 'restocked_units', 'refund_amount'],
      })}
      report={(rows) => ({
        filename: `rma-reasons-${to ?? 'all'}`,
        title: 'Returns by Reason',
        subtitle: periodSubtitle(from, to),
        sheets: [
          {
            name: 'RMA Reasons',
            autoFilter: true,
            zebra: true,
            columns: [
              { header: 'Reason', width: 32 },
              { header: 'Returns', kind: 'qty' },
              { header: 'Units', kind: 'qty' },
              { header: 'Restocked', kind: 'qty' },
              { header: 'Restock %', kind: 'percent' },
              { header: 'Refunded', kind: 'money' },
            ],
            rows: [
              ...rows.map((row) => ({ kind: 'data' as const, cells: cellsOf(row.reason, row) })),
              { kind: 'total', cells: cellsOf('Total', sumsOf(rows, fields)) },
            ],
          },
        ],
      })}
      summary={(rows) => {
        const { count, refund_amount } = sumsOf(rows, fields)
        return <SummaryLine figures={{ Returns: count, Refunded: money(refund_amount) }} />
      }}
    >
      {(rows) => (
        <ReportCard title="Returns grouped by reason">
          <ReportTable
            headers={[
              'Reason',
              ...['Returns', 'Units', 'Restocked', 'Restock %', 'Refunded'].map((label) => ({
                label,
                right: true,
              })),
            ]}
          >
            {rows.map((row) => {
              const rate = restockRate(row)
              return (
                <tr key={row.reason} className="hover:bg-muted">
                  <ReportTableCell className="font-medium">{row.reason}</ReportTableCell>
                  <ReportTableCell mono right>
                    {row.count}
                  </ReportTableCell>
                  <ReportTableCell mono right>
                    {row.units_returned}
                  </ReportTableCell>
                  <ReportTableCell mono right>
                    {row.restocked_units}
                  </ReportTableCell>
                  <ReportTableCell
                    mono
                    right
                    className={cn(
                      rate >= 80
                        ? 'text-success'
                        : rate >= 40
                          ? 'text-warning'
                          : 'text-destructive',
                    )}
                  >
                    {Math.round(rate)}%
                  </ReportTableCell>
                  <ReportTableCell mono right>
                    {money(row.refund_amount)}
                  </ReportTableCell>
                </tr>
              )
            })}
          </ReportTable>
        </ReportCard>
      )}
    </ReportPage>
  )
}
