import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { PageHeader } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { monthNames } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { BooksCheck } from '../reports/BooksCheck.tsx'
import { BaseAmount } from './BaseAmount.tsx'
import { DashboardChartsRow } from './DashboardChartsRow.tsx'
import { monthOnMonth, useDashboardSummaries } from './useDashboardSummaries.ts'

/** How the company stands, at a glance. Every figure leads to the report behind it. */
export default function Dashboard() {
  const company = useActiveCompany()
  if (!company) return null
  return (
    <>
      <PageHeader
        title={company.name}
        description={`Books in ${company.base_currency}, fiscal year from ${monthNames[company.fiscal_year_start - 1]}`}
        actions={<BooksCheck />}
      />
      <Summaries companyId={company.id} currency={company.base_currency || 'USD'} />
      <DashboardChartsRow companyId={company.id} />
    </>
  )
}

function Summaries({ companyId, currency }: { companyId: string; currency: string }) {
  const { money, locale } = useFinanceFormats()
  const { data, error, refetch } = useDashboardSummaries(companyId)
  if (!data) {
    return error ? (
      <LoadFailure title="The summaries could not be loaded." error={error} onRetry={refetch} />
    ) : (
      <Skeleton className="h-24 w-full shrink-0" />
    )
  }
  const { invoices, bills, expenses } = data
  const change = monthOnMonth(invoices.lastMonthBase, invoices.thisMonthBase)
  const changeText = change?.toLocaleString(locale, { maximumFractionDigits: 0 })
  const late = (amount: number) =>
    amount > 0 ? (
      <span className="text-destructive">{`${money(amount)} overdue`}</span>
    ) : (
      'Nothing overdue'
    )

  return (
    <div className="@container shrink-0">
      <div className="grid @xs:grid-cols-2 gap-3 @3xl:grid-cols-4">
        <SummaryTile
          label="Sales this month"
          report="sales"
          detail={
            change === undefined
              ? plural(invoices.draftCount, 'draft')
              : `${change > 0 ? '+' : ''}${changeText}% on last month`
          }
        >
          {money(invoices.thisMonthBase)}
        </SummaryTile>
        <SummaryTile
          label="Customers owe"
          report="receivables-aging"
          detail={late(invoices.overdueBase)}
        >
          <BaseAmount
            amount={invoices.outstandingBase}
            baseCurrency={currency}
            totals={invoices.outstandingByCurrency}
          />
        </SummaryTile>
        <SummaryTile
          label="We owe vendors"
          report="payables-aging"
          detail={late(bills.overdueBase)}
        >
          <BaseAmount
            amount={bills.outstandingBase}
            baseCurrency={currency}
            totals={bills.outstandingByCurrency}
          />
        </SummaryTile>
        <SummaryTile
          label="Expenses"
          report="expenses"
          detail={`${expenses.pending.toLocaleString(locale)} awaiting approval`}
        >
          <BaseAmount
            amount={expenses.totalBase}
            baseCurrency={currency}
            totals={expenses.totalByCurrency}
          />
        </SummaryTile>
      </div>
    </div>
  )
}

interface SummaryTileProps {
  label: string
  /** Its part of the address. */
  report: string
  detail: ReactNode
  children: ReactNode
}

const SummaryTile = ({ label, report, detail, children }: SummaryTileProps) => (
  <Link
    to={`/fiscora/reports/${report}`}
    className="min-w-0 rounded-lg border bg-card px-4 py-3 transition-colors hover:border-input/60 hover:bg-muted"
  >
    <span className="block truncate text-muted-foreground text-xs">{label}</span>
    <span className="mt-1 block wrap-anywhere font-semibold @max-md:text-lg text-xl tabular-nums tracking-tight">
      {children}
    </span>
    <span className="block truncate text-muted-foreground text-xs">{detail}</span>
  </Link>
)
