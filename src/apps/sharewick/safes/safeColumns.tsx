import { useMemo } from 'react'
import type { Column } from '#core/ui/DataTable.tsx'
import { localToday } from '#lib/day.ts'
import { estimateSafeConversions, isOutstanding } from '#lib/equity/conversion.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { RecordName } from '../parts/RecordName.tsx'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { useCapTable } from '../parts/useCapTable.ts'
import { totalsByCurrency } from '../parts/writeTotals.ts'
import type { SafeInstrument } from '../records/safes.ts'
import { type RegisterSortKey, registerSortValue, type SafeRegisterRow } from './registerRows.ts'
import { instrumentLabel, safeStatuses } from './safeWords.ts'

/** The columns of the register. What an open instrument turns into is estimated from all that are open. */
export function useSafeColumns(safes: SafeInstrument[]): Column<SafeRegisterRow>[] {
  const { format } = useEquity()
  const { data: capital } = useCapTable()
  const sharesBefore = capital?.table.fullyDilutedShares ?? 0
  return useMemo(() => {
    const { formatCurrency: money, formatNumber: count, formatDate } = format
    const estimate = estimateSafeConversions(safes, sharesBefore, localToday())
    const estimated = new Map(estimate.allocations.map(({ safe, shares }) => [safe.id, shares]))
    const sharesOf = ({ safe }: SafeRegisterRow) => safe.converted_shares ?? estimated.get(safe.id)
    const column = (
      id: RegisterSortKey,
      header: string,
      options: Omit<Column<SafeRegisterRow>, 'id' | 'header'>,
    ): Column<SafeRegisterRow> => ({
      id,
      header,
      sort: (row) => registerSortValue(row, id),
      ...options,
    })
    const day = (
      id: 'issue_date' | 'maturity_date' | 'created_at',
      header: string,
      hidden = false,
    ) =>
      column(id, header, {
        width: 105,
        hidden,
        cell: ({ safe }) => safe[id] && formatDate(safe[id]),
      })
    const percent = (value: number | null) => (value === null ? '' : `${count(value)}%`)

    return [
      column('investor', 'Investor', {
        cell: ({ safe }) => <RecordName name={safe.investor_name} archived_at={safe.archived_at} />,
        total: () => 'Outstanding',
      }),
      column('type', 'Type', { width: 90, cell: ({ safe }) => instrumentLabel(safe) }),
      column('status', 'Status', {
        width: 115,
        cell: ({ safe }) => (
          <StoredStatus
            status={safe.status}
            words={safeStatuses}
            archived={safe.archived_at !== null}
          />
        ),
      }),
      column('amount', 'Amount', {
        width: 150,
        align: 'right',
        cell: ({ amount, safe }) => money(amount, safe.currency),
        total: (rows) =>
          totalsByCurrency(
            rows
              .filter(({ safe }) => isOutstanding(safe))
              .map(({ amount, safe: { currency } }) => ({ amount, currency })),
            money,
          ).map((total) => <div key={total}>{total}</div>),
      }),
      column('currency', 'Currency', {
        width: 95,
        hidden: true,
        cell: ({ effectiveCurrency }) => effectiveCurrency,
      }),
      {
        id: 'shares',
        header: 'Shares',
        align: 'right',
        width: 105,
        sort: sharesOf,
        cell: (row) => {
          const shares = sharesOf(row)
          if (shares === undefined) return '—'
          const isEstimate = row.safe.converted_shares === null
          return (
            <span title={isEstimate ? 'At its cap, with today’s shares' : 'Converted'}>
              {isEstimate && '≈ '}
              {count(shares)}
            </span>
          )
        },
      },
      column('cap', 'Valuation cap', {
        width: 185,
        align: 'right',
        cell: ({ safe }) =>
          safe.valuation_cap ? (
            <>
              {money(safe.valuation_cap, safe.currency)}
              <span className="text-muted-foreground">
                {safe.cap_type === 'pre_money' ? ' pre' : ' post'}
              </span>
            </>
          ) : (
            safe.is_mfn && <span className="text-muted-foreground">Most favored nation</span>
          ),
      }),
      column('discount', 'Discount', {
        width: 105,
        align: 'right',
        cell: ({ safe }) => percent(safe.discount_percent),
      }),
      column('interest', 'Interest', {
        width: 100,
        hidden: true,
        align: 'right',
        cell: ({ safe }) => percent(safe.interest_rate),
      }),
      day('issue_date', 'Issued'),
      day('maturity_date', 'Matures', true),
      day('created_at', 'Added', true),
    ]
  }, [safes, sharesBefore, format])
}
