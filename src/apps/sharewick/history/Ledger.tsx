import { ArrowLeftRight, Download, Undo2 } from 'lucide-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { saveTableFile } from '#core/files/saveTextFile.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { utcToday } from '#lib/day.ts'
import { isReversal, sharesTakenBack } from '#lib/equity/reversals.ts'
import { transactionsCsv } from '#lib/equity/tableExports.ts'
import { matchesSearch } from '#lib/text.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useNames } from '../parts/useNames.ts'
import { useShareholders } from '../records/shareholders.ts'
import { type EquityTransaction, useEquityTransactions } from '../records/transactions.ts'
import { useLedgerColumns } from './ledgerColumns.tsx'
import { ReverseDialog } from './ReverseDialog.tsx'
import { TransactionSheet } from './TransactionSheet.tsx'
import { TransferDialog } from './TransferDialog.tsx'

const everyType = 'all'

/** Every movement of shares, where sales are recorded and mistakes undone. */
export default function Ledger() {
  const { companyId, canEdit } = useEquity()
  const { transactions, query } = useEquityTransactions(companyId)
  const { shareholders } = useShareholders(companyId)
  const { nameOf, partiesOf } = useNames()
  const [search, setSearch] = useState('')
  const [type, setType] = useState(everyType)
  const [transferring, setTransferring] = useState(false)
  const [opened, setOpened] = useState<EquityTransaction>()
  const [reversed, setReversed] = useState<EquityTransaction>()

  const takenBack = useMemo(() => sharesTakenBack(transactions), [transactions])
  const columns = useLedgerColumns(takenBack)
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
      const day = utcToday()
      saveTableFile(`transactions-${day}.csv`, transactionsCsv(rows ?? [], shareholders))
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
          ledger={transactions}
          left={leftOf(reversed)}
          onClose={() => setReversed(undefined)}
        />
      )}
    </>
  )
}
