import { Badge } from '#core/ui/Badge.tsx'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import type { EquityTransaction } from '../records/transactions.ts'

interface TransactionRowProps {
  transaction: EquityTransaction
  /** Of a holder, round or class. */
  nameOf: (id: string | null) => string | undefined
  onOpen: () => void
}

/** One movement of shares. */
export function TransactionRow({ transaction, nameOf, onOpen }: TransactionRowProps) {
  const { format } = useEquity()
  const { label, icon: Icon, tone } = transactionLook(transaction.transaction_type)
  const holder = nameOf(transaction.shareholder_id)
  const round = nameOf(transaction.round_id)
  const shareClass = nameOf(transaction.share_class_id)
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex w-full items-center gap-3 px-3 py-2.5 text-left hover:bg-muted focus-visible:-outline-offset-2"
    >
      <Badge tone={tone} className="size-8 justify-center rounded-md">
        <Icon aria-hidden className="size-4" />
      </Badge>
      <span className="min-w-0 flex-1">
        <span className="flex min-w-0 items-center gap-2">
          <span className="font-medium">{label}</span>
          {holder && <span className="min-w-0 truncate">• {holder}</span>}
          {round && <Badge>{round}</Badge>}
          {shareClass && <Badge tone="outline">{shareClass}</Badge>}
        </span>
        <span
          title={transaction.description ?? undefined}
          className="block truncate text-muted-foreground max-sm:whitespace-normal"
        >
          {format.formatDate(transaction.created_at)}
          {transaction.description && ` · ${transaction.description}`}
        </span>
      </span>
      <span className="text-right tabular-nums">
        <span className="block font-medium">{format.formatNumber(transaction.shares)} shares</span>
        {transaction.total_amount !== null && transaction.total_amount > 0 && (
          <span className="block text-muted-foreground text-xs">
            {format.formatCurrency(transaction.total_amount)}
          </span>
        )}
      </span>
    </button>
  )
}
