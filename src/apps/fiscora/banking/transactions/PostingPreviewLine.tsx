import { writeMoney } from '#core/ui/notation.ts'

const write = (amount: number, currency: string) =>
  amount > 0 ? writeMoney(amount, currency) : '—'

interface PostingPreviewLineProps {
  label: string
  memo?: string | null
  debit: number
  credit: number
  currency: string
}

/** One of the journal lines that a post would write. */
export const PostingPreviewLine = ({
  label,
  memo,
  debit,
  credit,
  currency,
}: PostingPreviewLineProps) => (
  <div className="grid grid-cols-[minmax(0,1fr)_7rem_7rem] items-baseline gap-3 border-b px-3 py-1.5 last:border-b-0">
    <div className="min-w-0">
      <p className="truncate" title={label}>
        {label}
      </p>
      {memo && <p className="truncate text-muted-foreground text-xs">{memo}</p>}
    </div>
    <span className="text-right tabular-nums">{write(debit, currency)}</span>
    <span className="text-right tabular-nums">{write(credit, currency)}</span>
  </div>
)
