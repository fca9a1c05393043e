import { Undo2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import {
  classifyTransactionReversals,
  type ReversalPair,
  type ReversalStatus,
  summarizeReversals,
} from '#lib/equity/reversals.ts'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useColumns } from '../parts/useColumns.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useNames } from '../parts/useNames.ts'
import { type EquityTransaction, useEquityTransactions } from '../records/transactions.ts'
import { signed } from './signed.ts'
import { TransactionSheet } from './TransactionSheet.tsx'

const statuses: Record<ReversalStatus, { label: string; tone: Tone }> = {
  fully_reversed: { label: 'Fully reversed', tone: 'success' },
  partial: { label: 'Partly reversed', tone: 'warning' },
  unreversed: { label: 'Stands', tone: 'neutral' },
  orphan_reversal: { label: 'Original missing', tone: 'destructive' },
}

/** Whether what was undone really left nothing behind. */
export default function Reversibility() {
  const { companyId, format } = useEquity()
  const { formatPercent } = useFigures()
  const { count, day } = useColumns()
  const { transactions, query } = useEquityTransactions(companyId)
  const { partiesOf } = useNames()
  const [shown, setShown] = useState<'reversed' | 'all'>('reversed')
  const [opened, setOpened] = useState<EquityTransaction>()

  const pairs = useMemo(() => classifyTransactionReversals(transactions), [transactions])
  const summary = summarizeReversals(pairs)
  const rows = useMemo(
    () => (shown === 'all' ? pairs : pairs.filter(({ status }) => status !== 'unreversed')),
    [pairs, shown],
  )
  const byId = useMemo(
    () => new Map(transactions.map((transaction) => [transaction.id, transaction])),
    [transactions],
  )

  const columns = useMemo<Column<ReversalPair>[]>(() => {
    /** The largest change that a holder is left with. */
    const left = ({ netDeltaByShareholder: net }: ReversalPair) =>
      Math.max(0, ...[...net.values()].map(Math.abs))
    return [
      day('date', 'Date', 105, ({ original }) => original.created_at),
      {
        id: 'transaction',
        header: 'Transaction',
        width: 260,
        cell: ({ id, original }) => {
          const transaction = byId.get(id)
          const { label } = transactionLook(original.transaction_type)
          return transaction ? `${label}: ${partiesOf(transaction)}` : label
        },
      },
      {
        id: 'status',
        header: 'Status',
        width: 140,
        sort: ({ status }) => status,
        cell: ({ status, reason }) => (
          <span title={reason}>
            <StatusBadge tone={statuses[status].tone}>{statuses[status].label}</StatusBadge>
          </span>
        ),
      },
      count('left', 'Left with holders', 165, left),
      count('shares', 'Shares', 115, ({ original }) => toNumber(original.shares)),
      {
        id: 'class',
        header: 'Left in the class',
        align: 'right',
        width: 160,
        sort: ({ netShareClassDelta }) => netShareClassDelta,
        cell: ({ netShareClassDelta }) => signed(netShareClassDelta, format.formatNumber),
      },
    ]
  }, [byId, format, count, day, partiesOf])

  return (
    <>
      <FigureRow>
        <Figure label="Exact reversals" value={formatPercent(summary.reversibilityRate * 100)} />
        <Figure label="Fully reversed" value={format.formatNumber(summary.fullyReversed)} />
        <Figure label="Partly reversed" value={format.formatNumber(summary.partial)} />
        <Figure label="Original missing" value={format.formatNumber(summary.orphans)} />
        <Figure label="Stand as recorded" value={format.formatNumber(summary.unreversed)} />
      </FigureRow>
      <Toolbar>
        <SegmentedControl
          label="Transactions"
          options={[
            { value: 'reversed', label: 'Reversed' },
            { value: 'all', label: 'All' },
          ]}
          value={shown}
          onValueChange={setShown}
        />
      </Toolbar>
      <DataTable
        label="Reversals"
        columns={columns}
        rows={query.data && rows}
        query={query}
        rowId={({ id }) => id}
        onOpen={({ id }) => setOpened(byId.get(id))}
        fill
        empty={
          <EmptyState
            icon={Undo2}
            title="Nothing was undone"
            description="Transactions that are taken back are set against their originals here."
          />
        }
      />
      {opened && (
        <TransactionSheet
          transaction={opened}
          transactions={transactions}
          onClose={() => setOpened(undefined)}
        />
      )}
    </>
  )
}
