import { addDays } from '#lib/day.ts'
import { isResult } from '#lib/reports/balances.ts'
import { periodSubtitle, tidyPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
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
  const { from, to } = period
  const { companyId } = useCompanyContext()
  const results = accounts.useList(companyId).rows.filter(isResult)

  /** What a column counts: everything before the period, what moved in it, or all up to its end. */
  const behind = (label: string, accountIds: string[]) => {
    const lines = (days: typeof period): Drill => ({ label, accountIds, period: days })
    const moved = lines(period)
    const opening = from ? lines({ to: addDays(from, -1) }) : undefined
    return [undefined, moved, opening, moved, moved, moved, lines(to ? { to } : {})]
  }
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
                behind: behind(
                  row.name,
                  row.synthetic ? results.map(({ id }) => id) : [row.accountId],
                ),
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
