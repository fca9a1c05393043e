import { balancesOf, isResult } from '#lib/reports/balances.ts'
import { periodSubtitle } from '#lib/reports/period.ts'
import type { Drill } from '../kit/DrillSheet.tsx'
import { ReportDayPicker, useReportDay } from '../kit/ReportDay.tsx'
import { ReportPage } from '../kit/ReportPage.tsx'
import type { ReportRow } from '../kit/ReportSheet.tsx'
import { useBalances } from './useBalances.ts'

const earlierLabel = 'Retained Earnings of Earlier Years'

/** What every account holds on a day, in the column of its side. */
export default function TrialBalanceReport() {
  const { day, setDay } = useReportDay()
  const { query, periods, retainedCode } = useBalances(day)
  const sides = (net: number) => [net > 0 ? net : null, net < 0 ? -net : null]

  return (
    <ReportPage
      query={query}
      controls={<ReportDayPicker value={day} onChange={setDay} />}
      emptyText="Nothing was posted up to this day"
      csv={({ accounts, earlier, year }) => {
        const { rows, earlierEarnings } = balancesOf(accounts, earlier, year)
        // Without it the columns of a second year would differ.
        const kept = { code: retainedCode, name: earlierLabel, account_type: 'equity' }
        return {
          filename: 'trial-balance.csv',
          rows: [...rows, { account: kept, net: -earlierEarnings }]
            .filter(({ net }) => net !== 0)
            .map(({ account: { code, name, account_type }, net }) => ({
              code,
              name,
              type: account_type,
              debit: Math.max(net, 0),
              credit: Math.max(-net, 0),
            })),
        }
      }}
      report={({ accounts, earlier, year }) => {
        const { rows, earlierEarnings } = balancesOf(accounts, earlier, year)
        const results = accounts.filter(isResult).map(({ id }) => id)
        const drillEarlier: Drill = {
          label: earlierLabel,
          accountIds: results,
          period: periods.earlier,
        }
        return {
          filename: `trial-balance-${day}`,
          title: 'Trial Balance',
          subtitle: periodSubtitle(undefined, day),
          sheets: [
            {
              name: 'Trial Balance',
              columns: [
                { header: 'Code', width: 10 },
                { header: 'Account', width: 42 },
                { header: 'Debit', kind: 'money' },
                { header: 'Credit', kind: 'money' },
              ],
              rows: [
                ...rows
                  .filter(({ net }) => net !== 0)
                  .map(
                    ({ account, net }): ReportRow => ({
                      kind: 'data',
                      cells: [account.code, account.name, ...sides(net)],
                      behind: {
                        label: [account.code, account.name].filter(Boolean).join(' '),
                        accountIds: [account.id],
                        period: isResult(account) ? periods.year : { to: day },
                        creditNormal: net < 0,
                      },
                    }),
                  ),
                ...(earlierEarnings === 0
                  ? []
                  : [
                      {
                        kind: 'data',
                        cells: [
                          retainedCode || null,
                          drillEarlier.label,
                          ...sides(-earlierEarnings),
                        ],
                        behind: { ...drillEarlier, creditNormal: earlierEarnings > 0 },
                      } satisfies ReportRow,
                    ]),
                { kind: 'total', cells: ['Total'], autoSum: true },
              ],
              note: 'Income and costs count from the first day of the fiscal year.',
            },
          ],
        }
      }}
    />
  )
}
