import { ArrowLeftRight, Download, Undo2 } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isReversal } from '#lib/equity/reversals.ts'
import { transactionsCsv } from '#lib/equity/tableExports.ts'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useShareholders } from '../records/shareholders.ts'
import { type EquityTransaction, useEquityTransactions } from '../records/transactions.ts'
import { ReverseDialog } from './ReverseDialog.tsx'
import { TransactionSheet } from './TransactionSheet.tsx'
import { TransferDialog } from './TransferDialog.tsx'
import { useNames } from './useNames.ts'

const everyType = 'all'

/** Every movement of shares, where sales are recorded and mistakes undone. */
export default function Ledger() {
  const { companyId, canEdit, format } = useEquity()
  const { formatPrice } = useFigures()
  const { transactions, query } = useEquityTransactions(companyId)
  const { shareholders } = useShareholders(companyId)
  const { nameOf, partiesOf } = useNames()
  const [search, setSearch] = useState('')
  const [type, setType] = useState(everyType)
  const [transferring, setTransferring] = useState(false)
  const [opened, setOpened] = useState<EquityTransaction>()
  const [reversed, setReversed] = useState<EquityTransaction>()

  const takenBack = useMemo(() => {
    const shares = new Map<string, number>()
    for (const { reversed_transaction_id: id, shares: taken } of transactions) {
      if (id) shares.set(id, (shares.get(id) ?? 0) + taken)
    }
    return shares
  }, [transactions])
  const leftOf = (transaction: EquityTransaction) =>
    transaction.shares - (takenBack.get(transaction.id) ?? 0)

  const wanted = useDeferredValue(search)
  const rows = useMemo(
    () =>
      query.data?.filter(
        (transaction) =>
          (type === everyType || transaction.transaction_type === type) &&
          matchesSearch(wanted, [
            partiesOf(transaction),
            transaction.description,
            nameOf(transaction.round_id),
          ]),
      ),
    [query.data, type, wanted, partiesOf, nameOf],
  )

  const transfer: Command = {
    id: 'transfer.add',
    label: 'Record a transfer',
    icon: ArrowLeftRight,
    group: 'Cap table',
    available: canEdit,
    run: () => setTransferring(true),
  }
  const exportCsv: Command = {
    id: 'transactions.export',
    label: 'Export',
    icon: Download,
    available: Boolean(rows?.length),
    run: () => {
      const day = new Date().toISOString().slice(0, 10)
      saveTextFile(`transactions-${day}.csv`, transactionsCsv(rows ?? [], shareholders))
    },
  }
  useCommands([transfer])

  const commandsOf = (transaction: EquityTransaction): Command[] => [
    {
      id: `transaction.reverse.${transaction.id}`,
      label: 'Undo this transaction',
      icon: Undo2,
      available: canEdit && !isReversal(transaction) && leftOf(transaction) > 0,
      run: () => setReversed(transaction),
    },
  ]

  const columns = useMemo<Column<EquityTransaction>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 105,
        sort: (transaction) => transaction.created_at,
        cell: (transaction) => format.formatDate(transaction.created_at),
      },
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
      {
        id: 'shares',
        header: 'Shares',
        align: 'right',
        width: 100,
        sort: (transaction) => transaction.shares,
        cell: (transaction) => format.formatNumber(transaction.shares),
      },
      {
        id: 'amount',
        header: 'Amount',
        align: 'right',
        width: 130,
        sort: (transaction) => transaction.total_amount,
        cell: ({ total_amount: amount }) => (amount ? format.formatCurrency(amount) : '—'),
      },
      {
        id: 'price',
        header: 'Price/share',
        align: 'right',
        width: 120,
        sort: (transaction) => transaction.price_per_share,
        cell: ({ price_per_share: price }) => (price ? formatPrice(price) : '—'),
      },
      {
        id: 'class',
        header: 'Share class',
        width: 150,
        sort: (transaction) => nameOf(transaction.share_class_id),
        cell: (transaction) => nameOf(transaction.share_class_id) ?? '—',
      },
    ],
    [format, formatPrice, nameOf, partiesOf, takenBack],
  )

  const types = [...new Set(transactions.map((transaction) => transaction.transaction_type))]
  return (
    <>
      <Toolbar>
        <SearchField label="Search transactions" value={search} onValueChange={setSearch} />
        {types.length > 1 && (
          <Select
            aria-label="Type"
            className="w-44"
            options={[
              { value: everyType, label: 'All types' },
              ...types.map((value) => ({ value, label: transactionLook(value).label })),
            ]}
            value={type}
            onValueChange={setType}
          />
        )}
        <CommandButton command={exportCsv} variant="ghost" size="sm" className="ml-auto" />
        {canEdit && <CommandButton command={transfer} variant="default" size="sm" />}
      </Toolbar>
      <DataTable
        label="Transactions"
        columns={columns}
        rows={rows}
        query={query}
        fill
        rowId={(transaction) => transaction.id}
        onOpen={setOpened}
        rowCommands={commandsOf}
        empty={
          transactions.length > 0 ? (
            <EmptyState icon={ArrowLeftRight} title="Nothing matches" />
          ) : (
            <EmptyState
              icon={ArrowLeftRight}
              title="No shares have moved yet"
              description="Closed rounds, sales, exercises and buy-backs will be listed here."
              {...(canEdit && {
                actionLabel: 'Record a transfer',
                onAction: () => setTransferring(true),
              })}
            />
          )
        }
      />
      {transferring && <TransferDialog onClose={() => setTransferring(false)} />}
      {opened && (
        <TransactionSheet
          transaction={opened}
          transactions={transactions}
          onClose={() => setOpened(undefined)}
        />
      )}
      {reversed && (
        <ReverseDialog
          transaction={reversed}
          left={leftOf(reversed)}
          onClose={() => setReversed(undefined)}
        />
      )}
    </>
  )
}
