import { ArrowLeftRight } from 'lucide-react'
import { useMemo } from 'react'
import { defineRecords } from '#core/data/records.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { TransactionRow } from './TransactionRow.tsx'

/** The newest few, without reading a ledger of thousands. */
const latestTransactions = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-latest-transactions',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  atMost: 5,
})

interface LatestTransactionsProps {
  /** Holders, rounds and classes, for their names. */
  named: readonly { id: string; name: string }[]
}

export function LatestTransactions({ named }: LatestTransactionsProps) {
  const { companyId, navigate } = useEquity()
  const { query } = latestTransactions.useList(companyId)
  const names = useMemo(() => new Map(named.map(({ id, name }) => [id, name])), [named])
  return (
    <QueryView
      query={query}
      failure="The latest transactions could not be loaded."
      empty={
        <EmptyHint
          icon={ArrowLeftRight}
          title="No shares have moved yet"
          hint="Issuances, sales and exercises will be listed here."
        />
      }
    >
      {(transactions) => (
        <ul className="divide-y overflow-hidden rounded-lg border bg-card">
          {transactions.map((transaction) => (
            <li key={transaction.id}>
              <TransactionRow
                transaction={transaction}
                names={names}
                onOpen={() => navigate('history/ledger')}
              />
            </li>
          ))}
        </ul>
      )}
    </QueryView>
  )
}
