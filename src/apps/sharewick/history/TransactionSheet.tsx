import { useQuery } from '@tanstack/react-query'
import { tableQuery } from '#core/data/queries.ts'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { classifyTransactionReversals } from '#lib/equity/reversals.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { Fact, Facts } from '../parts/Facts.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { useFigures } from '../parts/useFigures.ts'
import { useNames } from '../parts/useNames.ts'
import { readActors } from '../records/actors.ts'
import type { EquityTransaction } from '../records/transactions.ts'
import { DeltaFigure } from './DeltaFigure.tsx'
import { TransactionDeltaPanel } from './TransactionDeltaPanel.tsx'

interface TransactionSheetProps {
  transaction: EquityTransaction
  /** The ledger, for what takes the transaction back. */
  transactions: readonly EquityTransaction[]
  onClose: () => void
}

/** All that is on record of a transaction, with what is left of it after its reversals. */
export function TransactionSheet({ transaction, transactions, onClose }: TransactionSheetProps) {
  const { format } = useEquity()
  const { formatPrice } = useFigures()
  const { nameOf, partiesOf } = useNames()
  const { performed_by: performer } = transaction
  const { data: actors = [] } = useQuery(
    tableQuery({
      key: ['sharewick-actor', performer],
      tables: ['profiles'],
      enabled: performer !== null,
      read: (signal) => readActors([performer], signal),
    }),
  )
  const originalId = transaction.reversed_transaction_id ?? transaction.id
  const [pair] = classifyTransactionReversals(
    transactions.filter(
      ({ id, reversed_transaction_id: target }) => id === originalId || target === originalId,
    ),
  )
  const { label } = transactionLook(transaction.transaction_type)
  const { price_per_share: price, total_amount: amount } = transaction

  return (
    <Sheet
      open
      onOpenChange={onClose}
      title={`${label} of ${format.formatNumber(transaction.shares)} shares`}
      description={format.formatDate(transaction.created_at)}
    >
      <DialogBody className="pb-5">
        <Facts className="[&>dd]:text-right">
          <Fact label="Holder">{partiesOf(transaction)}</Fact>
          <Fact label="Share class">{nameOf(transaction.share_class_id)}</Fact>
          <Fact label="Round">{nameOf(transaction.round_id)}</Fact>
          <Fact label="Price per share">{price && formatPrice(price)}</Fact>
          <Fact label="Amount">{amount && format.formatCurrency(amount)}</Fact>
          <Fact label="Description">{transaction.description}</Fact>
          <Fact label="Recorded by">{actors[0]?.display_name ?? actors[0]?.email}</Fact>
          <Fact label="Recorded on">{format.formatDate(transaction.recorded_at)}</Fact>
        </Facts>
        {pair && (
          <>
            <TransactionDeltaPanel
              title="Original"
              transactions={[pair.original]}
              classDelta={pair.originalShareClassDelta}
              deltas={pair.originalDeltaByShareholder}
              nameOf={nameOf}
              highlighted={transaction.id === pair.original.id}
            />
            <TransactionDeltaPanel
              title="Taken back"
              transactions={pair.reversals}
              placeholder="Nothing so far"
              classDelta={pair.reversalShareClassDelta}
              deltas={pair.reversalDeltaByShareholder}
              nameOf={nameOf}
              highlighted={transaction.id !== pair.original.id}
            />
            <div className="grid grid-cols-2 gap-3">
              {[...pair.netDeltaByShareholder].map(([id, delta]) => (
                <DeltaFigure key={id} label={`Net: ${nameOf(id) ?? '—'}`} value={delta} strong />
              ))}
              <DeltaFigure label="Net in the class" value={pair.netShareClassDelta} muted />
            </div>
            <p className="text-muted-foreground">{pair.reason}</p>
          </>
        )}
      </DialogBody>
    </Sheet>
  )
}
