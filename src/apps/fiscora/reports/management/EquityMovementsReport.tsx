import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useEquityMovements } from './managementQueries.ts'

const figures = [
  ['Opening', 'opening'],
  ['Debits', 'debits'],
  ['Credits', 'credits'],
  ['Net', 'net'],
  ['Closing', 'closing'],
] as const

/** What changed the owners' share: paid in, taken out, earned. */
export default function EquityMovementsReport() {
  const { range, setRange } = useReportPeriod()
  const period = tidyPeriod(range)
  return (
    <ReportPage
      query={useEquityMovements(range)}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="Nothing moved the equity accounts up to this day"
      isEmpty={({ hasActivity }) => !hasActivity}
      csv={({ rows }) => ({
        filename: 'equity-movements.csv',
        rows: rows.map(({ code, name, opening, debits, credits, net, closing }) => ({
          code,
          name,
          opening,
          debits,
          credits,
          net,
          closing,
        })),
      })}
      report={({ rows, total }) => ({
        filename: `equity-movements-${period.to ?? 'all'}`,
        title: 'Equity Movements',
        subtitle: periodSubtitle(period.from, period.to),
        sheets: [
          {
            name: 'Equity Movements',
            columns: [
              { header: 'Code', width: 10 },
              { header: 'Account', width: 36 },
              ...figures.map(([header]) => ({ header, kind: 'money' as const })),
            ],
            rows: [
              ...rows.map((row) => ({
                kind: 'data' as const,
                cells: [row.code, row.name, ...figures.map(([, field]) => row[field])],
                ...(!row.synthetic && {
                  behind: { label: row.name, accountIds: [row.accountId], period },
                }),
              })),
              {
                kind: 'total',
                cells: [null, 'Total', ...figures.map(([, field]) => total[field])],
              },
            ],
            note: 'What was earned before the period is the opening of the current year earnings.',
          },
        ],
      })}
    />
  )
}
