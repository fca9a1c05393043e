import { useState } from 'react'
import { localToday } from '#lib/day.ts'
import { executiveSummarySections } from '#lib/reports/executiveSummary.ts'
import { monthEnd, monthLabel, monthStart } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportStatTile } from '../kit/ReportCard.tsx'
import { ReportMonthPicker } from '../kit/ReportMonthPicker.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { Behind, ReportRow } from '../kit/ReportSheet.tsx'
import { useExecutiveSummary } from './managementQueries.ts'

const changeOf = (current: number, prior: number) =>
  prior === 0 ? null : ((current - prior) / Math.abs(prior)) * 100

/** Cash, profit and what is open, a month beside the one before. */
export default function ExecutiveSummaryReport() {
  // The last month that is over.
  const [month, setMonth] = useState(() => monthStart(localToday(), -1))
  const prior = monthStart(month, -1)
  const { companyId } = useCompanyContext()
  const { money, locale } = useFinanceFormats()
  const chart = accounts.useList(companyId).rows

  /** What leads from a figure of a month to its invoices, bills, entries or bank accounts. */
  const behind = (figure: string | undefined, label: string, start: string): Behind => {
    const period = { from: start, to: monthEnd(start) }
    const documents = (kind: 'invoice' | 'bill', open?: true): Drill => ({
      label,
      kind,
      period,
      where: { valid: true, ...(open && { open }) },
    })
    const results = (type: 'revenue' | 'expense'): Drill => ({
      label,
      period,
      accountIds: chart.filter(({ account_type }) => account_type === type).map(({ id }) => id),
      creditNormal: type === 'revenue',
    })
    if (figure === 'income') return results('revenue')
    if (figure === 'expenses') return results('expense')
    if (figure === 'invoiceCount') return documents('invoice')
    if (figure === 'arOutstanding') return documents('invoice', true)
    if (figure === 'apOutstanding') return documents('bill', true)
    return figure?.startsWith('c') ? 'reports/bank-summary' : undefined
  }

  return (
    <ReportPage
      query={useExecutiveSummary(Number(month.slice(0, 4)), Number(month.slice(5, 7)))}
      controls={<ReportMonthPicker value={month} onChange={setMonth} />}
      emptyText="Nothing happened in these two months"
      isEmpty={({ isEmpty }) => isEmpty}
      csv={(summary) => ({
        filename: `executive-summary-${month.slice(0, 7)}.csv`,
        rows: executiveSummarySections(summary).flatMap(({ title, rows }) =>
          rows.map(({ label, current, prior }) => ({ section: title, label, current, prior })),
        ),
      })}
      summary={({ current }) => (
        <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
          <ReportStatTile label="Closing bank balance" value={money(current.closingBalance)} />
          <ReportStatTile label="Cash surplus (deficit)" value={money(current.cashMovement)} />
          <ReportStatTile label="Income" value={money(current.income)} />
          <ReportStatTile
            label="Profit (loss)"
            value={money(current.profit)}
            accent={current.profit > 0}
          />
        </div>
      )}
      report={(summary) => ({
        filename: `executive-summary-${month.slice(0, 7)}`,
        title: 'Executive Summary',
        subtitle: `${monthLabel(month)} compared with ${monthLabel(prior)}`,
        sheets: [
          {
            name: 'Executive Summary',
            columns: [
              { header: 'Figure', width: 36 },
              { header: monthLabel(month), kind: 'money' },
              { header: monthLabel(prior), kind: 'money' },
              { header: 'Change', kind: 'percent' },
            ],
            rows: executiveSummarySections(summary).flatMap(({ title, rows }): ReportRow[] => [
              { kind: 'section', cells: [title] },
              ...rows.map(({ label, figure, kind, goodWhenDown, ...row }): ReportRow => {
                const change = changeOf(row.current, row.prior)
                const isWorse = change !== null && (goodWhenDown ? change > 0 : change < 0)
                // A count among amounts stays without a currency.
                const cell = (value: number) =>
                  kind === 'count' ? value.toLocaleString(locale) : value
                return {
                  kind: 'data',
                  cells: [label, cell(row.current), cell(row.prior), change],
                  behind: [undefined, behind(figure, label, month), behind(figure, label, prior)],
                  tones: [undefined, undefined, undefined, isWorse ? 'bad' : undefined],
                }
              }),
            ]),
            note: 'What is outstanding counts only invoices and bills issued in the month. A change for the worse is red.',
          },
        ],
      })}
      cardTitle=""
    />
  )
}
