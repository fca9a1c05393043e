import { ArrowLeftRight, ArrowRight } from 'lucide-react'
import { defineRecords } from '#core/data/records.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { useNames } from '../parts/useNames.ts'
import { TransactionRow } from './TransactionRow.tsx'

/** The newest few, without reading a ledger of thousands. */
const latestTransactions = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-latest-transactions',
  scope: 'company_id',
  order: [['created_at', 'desc']],
  atMost: 5,
})

export function LatestTransactions() {
  const { companyId, navigate } = useEquity()
  const { query } = latestTransactions.useList(companyId)
  const { nameOf } = useNames()
  const openLedger = () => navigate('history/ledger')
  return (
    <Section
      title="Latest transactions"
      actions={
        <Button variant="ghost" size="sm" onClick={openLedger}>
          Ledger <ArrowRight />
        </Button>
      }
    >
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
                <TransactionRow transaction={transaction} nameOf={nameOf} onOpen={openLedger} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
    </Section>
  )
}
