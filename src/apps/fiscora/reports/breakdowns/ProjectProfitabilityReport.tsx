import { percentOfWhole } from '#lib/number.ts'
import { total } from '#lib/reports/balances.ts'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { DrillButton } from '../kit/DrillButton.tsx'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportCard } from '../kit/ReportCard.tsx'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import { ReportTable, ReportTableCell } from '../kit/ReportTable.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'
import { useBreakdown } from './breakdownQuery.ts'

interface ProjectProfit {
  id: string
  name: string
  status: string
  budget: number | null
  revenue: number
  cost: number
  hours: number
  profit: number
}

export const useProjectProfitability = (period: ReportPeriod) =>
  useBreakdown<ProjectProfit[]>(
    'fiscora-project-pnl',
    'ledgra_project_profits',
    [
      'ledgra_projects',
      'ledgra_invoices',
      'ledgra_bills',
      'ledgra_expenses',
      'ledgra_time_entries',
    ],
    period,
  )

const right = (label: string) => ({ label, right: true })

export default function ProjectProfitabilityReport() {
  const { money, locale } = useFinanceFormats()
  const { range, setRange } = useReportPeriod()
  const period = tidyPeriod(range)
  const oneDigit = (value: number) =>
    value.toLocaleString(locale, { minimumFractionDigits: 1, maximumFractionDigits: 1 })

  return (
    <ReportPage
      query={useProjectProfitability(range)}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="No projects found"
      csv={(rows) => ({
        filename: 'project-profitability.csv',
        rows,
        first: ['name', 'status', 'budget', 'revenue', 'cost', 'profit', 'hours'],
      })}
      report={(rows) => {
        const revenue = total(rows.map((row) => row.revenue))
        const profit = total(rows.map((row) => row.profit))
        return {
          filename: `project-profitability-${period.to ?? 'all'}`,
          title: 'Project Profitability',
          subtitle: periodSubtitle(period.from, period.to),
          sheets: [
            {
              name: 'Project Profitability',
              autoFilter: true,
              zebra: true,
              columns: [
                { header: 'Project', width: 36 },
                { header: 'Status', width: 14 },
                { header: 'Hours', kind: 'qty' },
                { header: 'Revenue', kind: 'money' },
                { header: 'Cost', kind: 'money' },
                { header: 'Profit', kind: 'money' },
                { header: 'Margin %', kind: 'percent' },
              ],
              rows: [
                ...rows.map((row) => ({
                  kind: 'data' as const,
                  cells: [
                    row.name,
                    row.status,
                    row.hours,
                    row.revenue,
                    row.cost,
                    row.profit,
                    percentOfWhole(row.profit, row.revenue),
                  ],
                })),
                {
                  kind: 'total',
                  autoSum: true,
                  cells: ['Total', null, null, null, null, null, percentOfWhole(profit, revenue)],
                },
              ],
            },
          ],
        }
      }}
    >
      {(rows, onDrill) => (
        <ReportCard>
          <ReportTable
            label="Project Profitability"
            headers={[
              'Project',
              'Status',
              right('Hours'),
              right('Revenue'),
              right('Cost'),
              right('Profit'),
              right('Margin'),
            ]}
          >
            {rows.map((row) => {
              const ink = row.profit >= 0 ? 'text-success' : 'text-destructive'
              const drill = (kind: 'invoice' | 'cost'): Drill => ({
                label: row.name,
                kind,
                period,
                where: { project_id: row.id, valid: true },
              })
              return (
                <tr key={row.id} className="hover:bg-muted">
                  <ReportTableCell className="font-medium">{row.name}</ReportTableCell>
                  <ReportTableCell>{capitalize(row.status.replaceAll('_', ' '))}</ReportTableCell>
                  <ReportTableCell mono right>
                    {oneDigit(row.hours)}
                  </ReportTableCell>
                  <ReportTableCell mono right>
                    <DrillButton onClick={onDrill && (() => onDrill(drill('invoice')))}>
                      {money(row.revenue)}
                    </DrillButton>
                  </ReportTableCell>
                  <ReportTableCell mono right>
                    <DrillButton onClick={onDrill && (() => onDrill(drill('cost')))}>
                      {money(row.cost)}
                    </DrillButton>
                  </ReportTableCell>
                  <ReportTableCell mono right className={ink}>
                    {money(row.profit)}
                  </ReportTableCell>
                  <ReportTableCell mono right className={ink}>
                    {oneDigit(percentOfWhole(row.profit, row.revenue))}%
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
