import { useQuery } from '@tanstack/react-query'
import { isResult } from '#lib/reports/balances.ts'
import { buildCashFlow, type CashFlow } from '#lib/reports/cashFlow.ts'
import { periodSubtitle, type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { ledgerSums } from '../../ledger/sums.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import { ReportPeriodPicker } from '../kit/ReportDateRange.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { useReportPeriod } from '../kit/useReportPeriod.ts'

export function useCashFlowReport(period: ReportPeriod) {
  const { companyId } = useCompanyContext()
  return combineQueries(
    [accounts.useList(companyId).query, useQuery(ledgerSums(companyId, tidyPeriod(period)))],
    (chart, sums) => ({ ...buildCashFlow(chart, sums), results: chart.filter(isResult) }),
  )
}

type Flow = CashFlow['operatingAdjustments'][number]

/** Where the money of a period came from and where it went. */
export default function CashFlowReport() {
  const { range, setRange } = useReportPeriod()
  const query = useCashFlowReport(range)
  const period = tidyPeriod(range)

  return (
    <ReportPage
      query={query}
      controls={<ReportPeriodPicker value={range} onChange={setRange} />}
      emptyText="No money moved in this period"
      isEmpty={({ netIncome, cashAccounts, operatingAdjustments, investingRows, financingRows }) =>
        netIncome === 0 &&
        [cashAccounts, operatingAdjustments, investingRows, financingRows].every(
          ({ length }) => length === 0,
        )
      }
      report={(flow) => {
        const row = (account: Flow, amount = flow.flow(account)): ReportRow => ({
          kind: 'data',
          indent: 1,
          cells: [account.name, amount],
          behind: {
            label: account.name,
            accountIds: [account.id],
            period,
            // What grew by debits took the money; the money itself grows by them.
            creditNormal: amount === flow.flow(account),
          },
        })
        const part = (title: string, rows: ReportRow[], sum: number): ReportRow[] => [
          { kind: 'section', cells: [title] },
          ...rows,
          { kind: 'subtotal', cells: [`Net cash from ${title.toLowerCase()}`, sum] },
        ]
        return {
          filename: `cash-flow-${period.to ?? 'all'}`,
          title: 'Cash Flow',
          subtitle: periodSubtitle(period.from, period.to),
          sheets: [
            {
              name: 'Cash Flow',
              columns: [
                { header: 'Activity', width: 46 },
                { header: 'Amount', kind: 'money' },
              ],
              rows: [
                ...part(
                  'Operating activities',
                  [
                    {
                      kind: 'data',
                      indent: 1,
                      cells: ['Net income', flow.netIncome],
                      behind: {
                        label: 'Net income',
                        accountIds: flow.results.map(({ id }) => id),
                        period,
                      },
                    },
                    ...flow.operatingAdjustments.map((account) => row(account)),
                  ],
                  flow.operating,
                ),
                ...part(
                  'Investing activities',
                  flow.investingRows.map((account) => row(account)),
                  flow.investing,
                ),
                ...part(
                  'Financing activities',
                  flow.financingRows.map((account) => row(account)),
                  flow.financing,
                ),
                { kind: 'total', cells: ['Net change in cash', flow.netChange] },
                { kind: 'blank' },
                { kind: 'section', cells: ['Cash accounts'] },
                ...flow.cashAccounts.map((account) => row(account, account.delta)),
              ],
              note: 'Indirect method: net income, corrected by what was earned or spent without money moving.',
            },
          ],
        }
      }}
    />
  )
}
