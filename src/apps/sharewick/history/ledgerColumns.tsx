import { useMemo } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import type { Column } from '#core/ui/DataTable.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useColumns } from '../parts/useColumns.ts'
import { useNames } from '../parts/useNames.ts'
import type { EquityTransaction } from '../records/transactions.ts'

/** The columns of the ledger; a transaction that was taken back, in part or whole, is marked. */
export function useLedgerColumns(
  takenBack: ReadonlyMap<string, number>,
): Column<EquityTransaction>[] {
  const { count, money, price, day } = useColumns()
  const { nameOf, partiesOf } = useNames()
  return useMemo(
    () => [
      day('date', 'Date', 105, (transaction) => transaction.created_at),
      {
        id: 'type',
        header: 'Type',
        width: 135,
        sort: (transaction) => transaction.transaction_type,
        cell: (transaction) => {
          const { label, tone } = transactionLook(transaction.transaction_type)
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'parties',
        header: 'Holder',
        width: 230,
        sort: partiesOf,
        cell: (transaction) => {
          const taken = takenBack.get(transaction.id) ?? 0
          return (
            <span title={transaction.description ?? undefined}>
              {taken > 0 && (
                <Badge tone="outline" className="mr-2">
                  {taken < transaction.shares ? 'Partly undone' : 'Undone'}
                </Badge>
              )}
              {partiesOf(transaction)}
            </span>
          )
        },
      },
      count('shares', 'Shares', 100, (transaction) => transaction.shares),
      money('amount', 'Amount', 130, ({ total_amount }) => total_amount || null, { blank: '—' }),
      price('price', 'Price/share', 120, (transaction) => transaction.price_per_share || null, {
        blank: '—',
      }),
      {
        id: 'class',
        header: 'Share class',
        width: 150,
        sort: (transaction) => nameOf(transaction.share_class_id),
        cell: (transaction) => nameOf(transaction.share_class_id) ?? '—',
      },
    ],
    [count, money, price, day, nameOf, partiesOf, takenBack],
  )
}
