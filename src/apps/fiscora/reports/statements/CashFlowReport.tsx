import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { isResult } from '#lib/reports/balances.ts'
import { buildCashFlow, type CashFlow } from '#lib/reports/cashFlow.ts'
import {
  comparedPeriod,
  periodSubtitle,
  type ReportComparison,
  type ReportPeriod,
  tidyPeriod,
} from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { ledgerSums } from '../../ledger/sums.ts'
import { combineQueries } from '../kit/combineQueries.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportComparisonPicker } from '../kit/ReportComparisonPicker.tsx'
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
  const [comparison, setComparison] = useState<ReportComparison>('none')
  const period = tidyPeriod(range)
  const compared = comparedPeriod(period, comparison)
  const query = combineQueries(
    [useCashFlowReport(period), useCashFlowReport(compared ?? period)],
    (flow, other) => ({ ...flow, other }),
  )

  return (
    <ReportPage
      query={query}
      controls={
        <>
          <ReportPeriodPicker value={range} onChange={setRange} />
          <ReportComparisonPicker value={comparison} onChange={setComparison} />
        </>
      }
      emptyText="No money moved in this period"
      isEmpty={({ netIncome, cashAccounts, operatingAdjustments, investingRows, financingRows }) =>
        netIncome === 0 &&
        [cashAccounts, operatingAdjustments, investingRows, financingRows].every(
          ({ length }) => length === 0,
        )
      }
      report={(flow) => {
        const { other } = flow
        const beside = (amount: number) => (compared ? [amount] : [])
        /** A column leads to what was posted in its own period. */
        const eachPeriod = (drill: Drill): Drill[] =>
          compared ? [drill, drill, { ...drill, period: compared }] : [drill, drill]
        /** With the accounts that moved in the other period alone. */
        const joined = (rows: Flow[], others: Flow[]) =>
          compared
            ? [
                ...rows,
                ...others
                  .filter(({ id }) => !rows.some((account) => account.id === id))
                  .map((account) => ({ ...account, delta: 0 })),
              ]
            : rows
        const rowsOf = (key: 'operatingAdjustments' | 'investingRows' | 'financingRows') =>
          joined(flow[key], other[key]).map((account) => {
            const before = other[key].find(({ id }) => id === account.id)
            return row(account, flow.flow(account), before ? flow.flow(before) : 0)
          })
        const row = (account: Flow, amount: number, before: number): ReportRow => ({
          kind: 'data',
          indent: 1,
          cells: [account.name, amount, ...beside(before)],
          behind: eachPeriod({
            label: account.name,
            accountIds: [account.id],
            period,
            // What grew by debits took the money; the money itself grows by them.
            creditNormal: ![...flow.cashAccounts, ...other.cashAccounts].some(
              ({ id }) => id === account.id,
            ),
          }),
        })
        const part = (
          title: string,
          rows: ReportRow[],
          sum: number,
          before: number,
        ): ReportRow[] => [
          { kind: 'section', cells: [title] },
          ...rows,
          {
            kind: 'subtotal',
            cells: [`Net cash from ${title.toLowerCase()}`, sum, ...beside(before)],
          },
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
                {
                  header: compared ? periodSubtitle(period.from, period.to) : 'Amount',
                  kind: 'money',
                  width: 30,
                },
                ...(compared
                  ? [
                      {
                        header: periodSubtitle(compared.from, compared.to),
                        kind: 'money' as const,
                        width: 30,
                      },
                    ]
                  : []),
              ],
              rows: [
                ...part(
                  'Operating activities',
                  [
                    {
                      kind: 'data',
                      indent: 1,
                      cells: ['Net income', flow.netIncome, ...beside(other.netIncome)],
                      behind: eachPeriod({
                        label: 'Net income',
                        accountIds: flow.results.map(({ id }) => id),
                        period,
                      }),
                    },
                    ...rowsOf('operatingAdjustments'),
                  ],
                  flow.operating,
                  other.operating,
                ),
                ...part(
                  'Investing activities',
                  rowsOf('investingRows'),
                  flow.investing,
                  other.investing,
                ),
                ...part(
                  'Financing activities',
                  rowsOf('financingRows'),
                  flow.financing,
                  other.financing,
                ),
                {
                  kind: 'total',
                  cells: ['Net change in cash', flow.netChange, ...beside(other.netChange)],
                },
                { kind: 'blank' },
                { kind: 'section', cells: ['Cash accounts'] },
                ...joined(flow.cashAccounts, other.cashAccounts).map((account) =>
                  row(
                    account,
                    account.delta,
                    other.cashAccounts.find(({ id }) => id === account.id)?.delta ?? 0,
                  ),
                ),
              ],
              note: 'Indirect method: net income, corrected by what was earned or spent without money moving.',
            },
          ],
        }
      }}
    />
  )
}
