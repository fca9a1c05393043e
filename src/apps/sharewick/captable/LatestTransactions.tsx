import { ArrowLeftRight, ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { defineRecords } from '#core/data/records.ts'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { TransactionSheet } from '../history/TransactionSheet.tsx'
import { useNames } from '../parts/useNames.ts'
import { type EquityTransaction, useEquityTransactions } from '../records/transactions.ts'
import { TransactionRow } from './TransactionRow.tsx'

/** The newest few, without reading a ledger of thousands. */
const latestTransactions = defineRecords({
  table: 'sharewick_transactions',
  key: 'sharewick-latest-transactions',
  scope: 'company_id',
  // What was taken back stands on the same day as what took its place.
  order: [
    ['created_at', 'desc'],
    ['recorded_at', 'desc'],
  ],
  atMost: 5,
})

export function LatestTransactions() {
  const { companyId, navigate } = useEquity()
  const { query } = latestTransactions.useList(companyId)
  const { nameOf } = useNames()
  const [opened, setOpened] = useState<EquityTransaction>()
  return (
    <Section
      title="Latest transactions"
      actions={
        <Button variant="ghost" size="sm" onClick={() => navigate('history/ledger')}>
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
                <TransactionRow
                  transaction={transaction}
                  nameOf={nameOf}
                  onOpen={() => setOpened(transaction)}
                />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {opened && <OpenedTransaction transaction={opened} onClose={() => setOpened(undefined)} />}
    </Section>
  )
}

/** Only an opened transaction needs the whole ledger, for what was taken back of it. */
function OpenedTransaction(props: { transaction: EquityTransaction; onClose: () => void }) {
  const { transactions } = useEquityTransactions(useEquity().companyId)
  return <TransactionSheet {...props} transactions={transactions} />
}
