import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import type { Day } from '#lib/day.ts'
import { grantTypeOf, isClosed, isStockAward } from '#lib/grants/grant.ts'
import { grantVesting, nextVestEvent } from '#lib/grants/vesting.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useFigures } from '../parts/useFigures.ts'
import { GrantStatus, statusOf } from './GrantStatus.tsx'
import { grantTypes } from './grantWords.ts'
import type { TermedGrant } from './useGrantBook.ts'

export function useGrantColumns(today: Day): Column<TermedGrant>[] {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  return useMemo(() => {
    const vestedOf = (grant: TermedGrant) => grantVesting(grant, today).vestedShares
    const total = (of: (grant: TermedGrant) => number) => (rows: readonly TermedGrant[]) =>
      format.formatNumber(sum(rows.map(of)))
    return [
      {
        id: 'recipient',
        header: 'Recipient',
        sort: (grant) => grant.recipient_name,
        cell: (grant) => (
          <span
            className={cn(
              'font-medium',
              (grant.archived_at || isClosed(grant)) && 'text-muted-foreground',
            )}
          >
            {grant.recipient_name}
          </span>
        ),
      },
      {
        id: 'type',
        header: 'Kind',
        width: 72,
        sort: grantTypeOf,
        cell: (grant) => grantTypes[grantTypeOf(grant)]?.short,
      },
      {
        id: 'status',
        header: 'Status',
        width: 115,
        sort: (grant) => statusOf(grant, today),
        cell: (grant) => <GrantStatus grant={grant} today={today} />,
      },
      {
        id: 'granted',
        header: 'Granted',
        align: 'right',
        width: 100,
        sort: (grant) => grant.shares_granted,
        cell: (grant) => format.formatNumber(grant.shares_granted),
        total: total((grant) => grant.shares_granted),
      },
      {
        id: 'vested',
        header: 'Vested',
        align: 'right',
        width: 92,
        sort: vestedOf,
        cell: (grant) => format.formatNumber(vestedOf(grant)),
        total: total(vestedOf),
      },
      {
        id: 'progress',
        header: 'Progress',
        width: 110,
        sort: (grant) => vestedOf(grant) / grant.shares_granted,
        cell: (grant) => {
          const fraction = vestedOf(grant) / grant.shares_granted
          return (
            <span className="flex items-center gap-2">
              <Bar
                fraction={fraction}
                color={isClosed(grant) ? 'var(--muted-foreground)' : undefined}
              />
              <span className="w-9 shrink-0 text-right text-muted-foreground text-xs tabular-nums">
                {Math.round(fraction * 100)}%
              </span>
            </span>
          )
        },
      },
      {
        id: 'next',
        header: 'Next vest',
        width: 108,
        sort: (grant) => nextVestEvent(grant, today)?.date,
        cell: (grant) => {
          const next = nextVestEvent(grant, today)
          return next && format.formatDate(next.date)
        },
      },
      {
        id: 'strike',
        header: 'Strike',
        align: 'right',
        width: 100,
        sort: (grant) => grant.strike_price,
        cell: (grant) => (isStockAward(grant) ? '' : formatPrice(grant.strike_price)),
      },
      {
        id: 'date',
        header: 'Date',
        width: 108,
        sort: (grant) => grant.grant_date,
        cell: (grant) => format.formatDate(grant.grant_date),
      },
      {
        id: 'exercised',
        header: 'Exercised',
        align: 'right',
        width: 110,
        hidden: true,
        sort: (grant) => grant.shares_exercised,
        cell: (grant) => format.formatNumber(grant.shares_exercised),
        total: total((grant) => grant.shares_exercised),
      },
    ]
  }, [format, formatPrice, today])
}
