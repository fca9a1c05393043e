import { Scale } from 'lucide-react'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { QueryState } from '#core/ui/QueryView.tsx'
import { valueAtGrant } from '#lib/grants/fairValue.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { GrantHolder } from '../parts/GrantHolder.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { Expense } from './useExpense.ts'

type Valued = Expense['valued'][number]

interface FairValuesProps {
  valued: Valued[] | undefined
  query: QueryState<unknown>
}

/** What each grant was worth on the day it was made. */
export function FairValues({ valued, query }: FairValuesProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const columns: Column<Valued>[] = [
    {
      id: 'holder',
      header: 'Holder',
      sort: ({ grant }) => grant.recipient_name,
      cell: GrantHolder,
      total: () => 'Total',
    },
    {
      id: 'granted',
      header: 'Granted',
      width: 110,
      hidden: true,
      sort: ({ grant }) => grant.grant_date,
      cell: ({ grant }) => format.formatDate(grant.grant_date),
    },
    {
      id: 'shares',
      header: 'Shares',
      align: 'right',
      width: 95,
      sort: ({ grant }) => grant.shares_granted,
      cell: ({ grant }) => format.formatNumber(grant.shares_granted),
    },
    {
      id: 'spot',
      header: 'Share value',
      align: 'right',
      width: 120,
      sort: ({ grant }) => valueAtGrant(grant),
      cell: ({ grant }) => (valueAtGrant(grant) > 0 ? formatPrice(valueAtGrant(grant)) : 'Missing'),
    },
    {
      id: 'strike',
      header: 'Strike',
      align: 'right',
      width: 105,
      sort: ({ grant }) => grant.strike_price,
      cell: ({ grant, value }) => (value.isOption ? formatPrice(grant.strike_price) : ''),
    },
    {
      id: 'term',
      header: 'Term',
      align: 'right',
      width: 75,
      hidden: true,
      sort: ({ value }) => value.expectedTermYears,
      cell: ({ value }) => (value.isOption ? `${value.expectedTermYears.toFixed(1)} y` : ''),
    },
    {
      id: 'per-share',
      header: 'Fair value',
      align: 'right',
      width: 105,
      sort: ({ value }) => value.fairValuePerShare,
      cell: ({ value }) => value.fairValuePerShare.toFixed(4),
    },
    {
      id: 'total',
      header: 'Total',
      align: 'right',
      width: 150,
      sort: ({ value }) => value.totalFairValue,
      cell: ({ value }) => format.formatCurrency(value.totalFairValue),
      total: (rows) => format.formatCurrency(sum(rows.map(({ value }) => value.totalFairValue))),
    },
  ]
  return (
    <DataTable
      label="Fair values"
      columns={columns}
      rows={valued}
      query={query}
      fill
      rowId={({ grant }) => grant.id}
      empty={
        <EmptyState
          icon={Scale}
          title="No grants yet"
          description="Each grant’s value on the day it was made will be listed here."
        />
      }
    />
  )
}
