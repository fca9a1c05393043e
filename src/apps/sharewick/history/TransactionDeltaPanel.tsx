import { format as formatDay } from 'date-fns'
import type { ReactNode } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import type { EquityTransaction } from '#lib/equity/records.ts'
import { sum } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { transactionLook } from '../parts/transactionTypes.ts'
import { signColor, signed } from './signed.ts'

interface TransactionDeltaPanelProps {
  title: ReactNode
  /** One side of a pair: the original, or all that take it back. */
  transactions: readonly EquityTransaction[]
  /** Stands in for a side without a transaction. */
  placeholder?: string
  classDelta: number
  /** Signed share counts by shareholder id. */
  deltas: ReadonlyMap<string, number>
  nameOf: (id: string) => string | undefined
  highlighted?: boolean
}

/** What one side of a transaction and its reversal did to the class and to each holder. */
export function TransactionDeltaPanel({
  title,
  transactions,
  placeholder,
  classDelta,
  deltas,
  nameOf,
  highlighted,
}: TransactionDeltaPanelProps) {
  const { format } = useEquity()
  const all = sum([...deltas.values()].map(Math.abs))
  return (
    <section className={cn('rounded-lg border px-3 py-2.5', highlighted && 'border-primary')}>
      <div className="flex items-baseline justify-between gap-2">
        <h3 className="font-medium">{title}</h3>
        <span className={cn('text-xs tabular-nums', signColor(classDelta))}>
          {signed(classDelta, format.formatNumber)} in the class
        </span>
      </div>
      {transactions.length === 0 && (
        <p className="text-muted-foreground text-xs italic">{placeholder}</p>
      )}
      {transactions.map((transaction) => (
        <p key={transaction.id} className="text-muted-foreground text-xs">
          {transactionLook(transaction.transaction_type).label},{' '}
          {formatDay(transaction.created_at, 'MMM d, yyyy')}
        </p>
      ))}
      <ul>
        {[...deltas].map(([id, delta]) => (
          <li key={id} className="pt-2">
            <span className="flex justify-between gap-2">
              <span className="truncate">{nameOf(id) ?? 'A former holder'}</span>
              <span className={cn('tabular-nums', signColor(delta))}>
                {signed(delta, format.formatNumber)}
              </span>
            </span>
            <Bar
              fraction={all > 0 ? Math.abs(delta) / all : 0}
              color={delta < 0 ? 'var(--destructive)' : delta > 0 ? 'var(--success)' : undefined}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}
