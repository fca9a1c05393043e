/*
 * Shows the contracts as totals, two ranked lists and two bar charts of twelve months each.
 * Analytics runs the query and gives QueryView its loading, failure and empty states; Charts gets
 * the finished figures and only reshapes them into rows. The figures arrive already added up by
 * type, status and month, so no single contract is read here.
 */
import { ChartNoAxesColumn } from 'lucide-react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { contractStatuses, contractTypes, kindOf } from '#lib/contracts/contracts.ts'
import { addMonths, type Day, localToday } from '#lib/day.ts'
import { ContractTotals } from '../dashboard/ContractTotals.tsx'
import { type ContractFigures, useContractFigures } from '../records/figures.ts'
import { RankedCard } from './RankedCard.tsx'

/** What the contracts come to: by kind, by status, and over the year behind and ahead. */
export default function Analytics() {
  return (
    <QueryView
      query={useContractFigures()}
      failure="The contracts could not be added up."
      loading={
        <>
          <LoadingFigures count={4} />
          <Skeleton className="h-72" />
        </>
      }
      isEmpty={({ count }) => count === 0}
      empty={
        <EmptyState
          icon={ChartNoAxesColumn}
          title="Nothing to count yet"
          description="Once there are contracts, their worth and dates are added up here."
          className="m-auto"
        />
      }
    >
      {(figures) => <Charts figures={figures} />}
    </QueryView>
  )
}

/**
 * Twelve months in a row, the given one first: from 2025-03-01 they run to 2026-02-01. For the
 * year behind, the start is eleven months back, so that the present month comes last.
 */
const yearFrom = (month: Day) => Array.from({ length: 12 }, (_, i) => addMonths(month, i))

function Charts({ figures }: { figures: ContractFigures }) {
  const { shortMoney, figure, inWords } = useNotation()
  const { currency, types, statuses, months, ends } = figures
  // JavaScript reads a bare date as midnight UTC, which in zones behind UTC is still the day
  // before, so 2025-03-01 could be labelled February. Noon without a zone is local time and stays
  // on the day.
  const month = (day: string) => inWords(`${day}T12:00:00`, { month: 'short', year: '2-digit' })
  // Types worth nothing are left out, and the sort has to come before the cut so that the eight
  // kept are the greatest. A type missing from contractTypes appears under its raw key.
  const byValue = Object.entries(types)
    .map(([type, { value }]) => ({ name: kindOf(contractTypes, type)?.label ?? type, value }))
    .filter(({ value }) => value > 0)
    .sort((a, b) => b.value - a.value)
    .slice(0, 8)
  // Counts contracts, not money, and unlike the types above keeps all statuses, even those at
  // zero.
  const byStatus = Object.entries(statuses)
    .map(([status, { count }]) => ({
      name: kindOf(contractStatuses, status)?.label ?? status,
      value: count,
    }))
    .sort((a, b) => b.value - a.value)
  // The first of the present month: '2025-03-14' is cut to '2025-03-' and becomes '2025-03-01'.
  // The charts look months up by exact equality, so this has to have the same form as the month in
  // the figures. A month without an entry is drawn as 0, which keeps twelve bars in place.
  const thisMonth: Day = `${localToday().slice(0, 8)}01`
  // All amounts on the page are written in the one currency that comes with the figures.
  const amount = (value: number) => shortMoney(value, currency)
  return (
    <>
      <ContractTotals figures={figures} />
      <div className="grid gap-4 @3xl/view:grid-cols-2">
        <RankedCard
          title="Worth by type"
          description={`In ${currency}`}
          rows={byValue}
          write={amount}
        />
        <RankedCard title="Contracts by status" rows={byStatus} write={figure} />
        <ChartCard
          title="Drawn up in the last year"
          kind="bar"
          data={yearFrom(addMonths(thisMonth, -11)).map((day) => ({
            name: month(day),
            count: months.find((one) => one.month === day)?.count ?? 0,
          }))}
          xKey="name"
          series={[{ key: 'count', label: 'Contracts' }]}
          numberFormat={figure}
          hideLegend
        />
        <ChartCard
          title="Ends in the coming year"
          description={`Worth in ${currency}`}
          kind="bar"
          data={yearFrom(thisMonth).map((day) => ({
            name: month(day),
            value: ends.find((one) => one.month === day)?.value ?? 0,
          }))}
          xKey="name"
          series={[{ key: 'value', label: 'Worth' }]}
          numberFormat={amount}
          hideLegend
        />
      </div>
    </>
  )
}
