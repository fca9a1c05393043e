import { CircleCheck, TriangleAlert } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useBooksCheck } from './useBooksCheck.ts'

const names = {
  balance: ['Debits', 'Credits'],
  receivables: ['Receivables in the ledger', 'Open invoices'],
  payables: ['Payables in the ledger', 'Open bills'],
  inventory: ['Inventory in the ledger', 'Stock'],
} as const

/** Says quietly whether the books agree with themselves; a press shows what was compared. */
export function BooksCheck() {
  const { money } = useFinanceFormats()
  const { data } = useBooksCheck()
  if (!data) return null
  const isBalanced = data.every(({ key, difference }) => key !== 'balance' || difference === 0)
  const off = data.find(({ key, difference }) => key !== 'balance' && difference !== 0)
  const [Icon, ink, text] = !isBalanced
    ? [TriangleAlert, 'text-destructive', 'Books don’t balance']
    : off
      ? [
          TriangleAlert,
          'text-warning',
          `${names[off.key][1]} off by ${money(Math.abs(off.difference))}`,
        ]
      : [CircleCheck, 'text-success', 'Books reconcile']
  return (
    <Popover
      keepsFocus
      align="end"
      title="What was compared"
      className="w-80"
      trigger={
        <Button variant="ghost" size="sm" className="text-muted-foreground">
          <Icon aria-hidden className={ink} />
          {text}
        </Button>
      }
    >
      <dl className="flex flex-col gap-3 text-xs">
        {data.map(({ key, booked, expected, difference }) => (
          <div key={key} className="flex flex-col gap-0.5">
            {[booked, expected].map((amount, i) => (
              <div key={names[key][i]} className="flex justify-between gap-4">
                <dt className="text-muted-foreground">{names[key][i]}</dt>
                <dd className="tabular-nums">{money(amount)}</dd>
              </div>
            ))}
            {difference !== 0 && (
              <div className="flex justify-between gap-4 font-medium">
                <dt>{key === 'balance' ? 'Difference' : 'Posted without them'}</dt>
                <dd className="tabular-nums">{money(difference)}</dd>
              </div>
            )}
          </div>
        ))}
      </dl>
    </Popover>
  )
}
