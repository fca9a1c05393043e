import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Chart } from '#core/ui/ChartCard.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { addDays, localToday } from '#lib/day.ts'
import { shortCurrencyValue } from '#lib/money.ts'
import { type ChartPeriod, fiscalRange } from '#lib/reports/fiscalRange.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { ledgerSums } from '../ledger/sums.ts'
import { combineQueries } from '../reports/kit/combineQueries.ts'
import { type Drill, DrillSheet } from '../reports/kit/DrillSheet.tsx'
import { cashByMonth, resultByMonth, topExpenses } from './charts.ts'
import { ChartErrorState, DashboardCard } from './DashboardCard.tsx'

interface ChartProps {
  companyId: string
  currency: string
  /** Of the fiscal year, 1 to 12. */
  startMonth: number
}

function useChartRange(startMonth: number) {
  const [period, setPeriod] = useState<ChartPeriod>('last_12_months')
  return { period, setPeriod, range: fiscalRange(startMonth, period) }
}

/** Waits, says that it failed or that there is nothing, or shows the chart. */
function ChartFace<Data>({
  query: { data, error, refetch },
  isEmpty,
  empty,
  children,
}: {
  query: QueryState<Data>
  isEmpty: (data: Data) => boolean
  empty: string
  children: (data: Data) => ReactNode
}) {
  if (data === undefined) {
    return error ? <ChartErrorState onRetry={refetch} /> : <Skeleton className="mt-8 h-40" />
  }
  if (!isEmpty(data)) return children(data)
  return <p className="m-auto text-muted-foreground">{empty}</p>
}

function CashFlowCard({ companyId, currency, startMonth }: ChartProps) {
  const { money, locale } = useFinanceFormats()
  const { period, setPeriod, range } = useChartRange(startMonth)
  const query = combineQueries(
    [
      accounts.useList(companyId).query,
      useQuery(ledgerSums(companyId, { to: addDays(range.from, -1) })),
      useQuery(ledgerSums(companyId, { ...range, by: ['month'] })),
    ],
    (chart, before, within) => cashByMonth(chart, before, within, range, localToday()),
  )
  return (
    <DashboardCard title="Cash Flow" range={period} onRangeChange={setPeriod}>
      <ChartFace
        query={query}
        isEmpty={(months) => months.every(({ balance, change }) => balance === 0 && change === 0)}
        empty="No money moved in this period."
      >
        {(months) => (
          <>
            <p className="text-muted-foreground">
              <span className="font-semibold text-foreground text-xl tabular-nums">
                {money(months.at(-1)?.balance ?? 0)}
              </span>{' '}
              in cash and at the bank
            </p>
            <Chart
              title="Cash at the end of each month"
              kind="area"
              data={months}
              xKey="month"
              series={[{ key: 'balance', label: 'Cash at the end of the month' }]}
              numberFormat={(value) =>
                shortCurrencyValue(value, currency, { locale, isMark: true })
              }
              hideLegend
            />
          </>
        )}
      </ChartFace>
    </DashboardCard>
  )
}

function IncomeExpenseCard({ companyId, currency, startMonth }: ChartProps) {
  const { locale } = useFinanceFormats()
  const { period, setPeriod, range } = useChartRange(startMonth)
  const query = combineQueries(
    [
      accounts.useList(companyId).query,
      useQuery(ledgerSums(companyId, { ...range, by: ['month'] })),
    ],
    (chart, sums) => resultByMonth(chart, sums, range),
  )
  return (
    <DashboardCard title="Income and Expenses" range={period} onRangeChange={setPeriod}>
      <ChartFace
        query={query}
        isEmpty={(months) => months.every(({ income, expenses }) => income === 0 && expenses === 0)}
        empty="Nothing was earned or spent in this period."
      >
        {(months) => (
          <Chart
            title="Income and expenses by month"
            kind="bar"
            data={months}
            xKey="month"
            series={[
              { key: 'income', label: 'Income', color: 'var(--success)' },
              { key: 'expenses', label: 'Expenses', color: 'var(--muted-foreground)' },
            ]}
            numberFormat={(value) => shortCurrencyValue(value, currency, { locale, isMark: true })}
          />
        )}
      </ChartFace>
    </DashboardCard>
  )
}

function TopExpensesCard({ companyId, startMonth }: ChartProps) {
  const { money } = useFinanceFormats()
  const seesLines = useMay('accounting.view')
  const [drill, setDrill] = useState<Drill>()
  const { period, setPeriod, range } = useChartRange(startMonth)
  const query = combineQueries(
    [
      accounts.useList(companyId).query,
      useQuery(ledgerSums(companyId, { ...range, by: ['month'] })),
    ],
    (chart, sums) => topExpenses(chart, sums),
  )
  return (
    <DashboardCard title="Top Expenses" range={period} onRangeChange={setPeriod}>
      <ChartFace
        query={query}
        isEmpty={(rows) => rows.length === 0}
        empty="Nothing was spent in this period."
      >
        {(rows) => (
          <ul className="-mx-2 mt-2 flex flex-1 flex-col justify-between">
            {rows.map(({ account, amount }) => (
              <li key={account.id}>
                <button
                  type="button"
                  disabled={!seesLines}
                  title="Drill into journal lines"
                  className="w-full rounded-md px-2 py-1 text-left enabled:hover:bg-muted"
                  onClick={() =>
                    setDrill({
                      label: [account.code, account.name].filter(Boolean).join(' '),
                      accountIds: [account.id],
                      period: range,
                      creditNormal: false,
                    })
                  }
                >
                  <span className="mb-1 flex justify-between gap-4">
                    <span className="truncate">{account.name}</span>
                    <span className="tabular-nums">{money(amount)}</span>
                  </span>
                  <Bar fraction={amount / rows[0]!.amount} />
                </button>
              </li>
            ))}
          </ul>
        )}
      </ChartFace>
      <DrillSheet drill={drill} onOpenChange={(open) => !open && setDrill(undefined)} />
    </DashboardCard>
  )
}

export function DashboardChartsRow({ companyId }: { companyId: string }) {
  const company = useActiveCompany()
  const chart = {
    companyId,
    currency: company?.base_currency || 'USD',
    startMonth: company?.fiscal_year_start ?? 1,
  }
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <div className="min-w-0 lg:col-span-2">
        <CashFlowCard {...chart} />
      </div>
      <IncomeExpenseCard {...chart} />
      <TopExpensesCard {...chart} />
    </div>
  )
}
