import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import type { RowSpec } from '#lib/reports/workbook.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useBankSummary } from './managementQueries.ts'

const figures = [
  ['Opening', 'opening'],
  ['Money in', 'moneyIn'],
  ['Money out', 'moneyOut'],
  ['Net', 'net'],
  ['Closing', 'closing'],
] as const

/** What came and went on every bank account, each in its own currency. */
export default function BankSummaryReport() {
  const { range, setRange } = useReportPeriod()
  const { from, to } = tidyPeriod(range)
  const { money } = useFinanceFormats()

  return (
    <ReportPage
      query={useBankSummary(range)}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="No bank accounts yet"
      csv={({ rows }) => ({
        filename: 'bank-summary.csv',
        rows: rows.map(({ id, ...row }) => row),
      })}
      report={({ rows, totalsByCurrency }) => ({
        filename: `bank-summary-${to ?? 'all'}`,
        title: 'Bank Summary',
        subtitle: periodSubtitle(from, to),
        sheets: [
          {
            name: 'Bank Summary',
            columns: [
              { header: 'Account', width: 32 },
              { header: 'Bank', width: 24 },
              { header: 'Currency', width: 10 },
              ...figures.map(([header]) => ({ header, kind: 'number' as const, width: 16 })),
            ],
            rows: [
              ...rows.map(
                (row): RowSpec => ({
                  kind: 'data',
                  cells: [
                    row.name,
                    row.institution,
                    row.currency,
                    ...figures.map(([, field]) => row[field]),
                  ],
                }),
              ),
              ...totalsByCurrency.map(
                (sums): RowSpec => ({
                  kind: 'total',
                  cells: ['Total', null, sums.currency, ...figures.map(([, field]) => sums[field])],
                }),
              ),
            ],
            note: 'Every account is in its own currency.',
          },
        ],
      })}
    >
      {({ rows, totalsByCurrency }) => (
        <ReportCard>
          <ReportTable
            label="Bank Summary"
            headers={['Account', ...figures.map(([label]) => ({ label, right: true }))]}
          >
            {rows.map((row) => (
              <tr key={row.id} className="hover:bg-muted">
                <ReportTableCell>
                  <span className="font-medium">{row.name}</span>
                  {row.institution && (
                    <span className="text-muted-foreground"> · {row.institution}</span>
                  )}
                </ReportTableCell>
                {figures.map(([label, field]) => (
                  <ReportTableCell key={label} mono right>
                    {money(row[field], row.currency)}
                  </ReportTableCell>
                ))}
              </tr>
            ))}
            {totalsByCurrency.map((sums) => (
              <tr key={sums.currency} className="bg-muted font-semibold">
                <ReportTableCell>{`Total ${sums.currency}`}</ReportTableCell>
                {figures.map(([label, field]) => (
                  <ReportTableCell key={label} mono right>
                    {money(sums[field], sums.currency)}
                  </ReportTableCell>
                ))}
              </tr>
            ))}
          </ReportTable>
        </ReportCard>
      )}
    </ReportPage>
  )
}
