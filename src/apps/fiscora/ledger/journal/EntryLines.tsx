import { Plus } from 'lucide-react'
import { type Dispatch, type SetStateAction, useEffect, useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { type FormLine, journalTotals, setLineAmount } from '#lib/ledger/journal.ts'
import { useTags } from '../../dimensions/useTags.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useChartOfAccounts } from '../accounts/useChartOfAccounts.ts'
import { EntryLineRow, lineGrid } from './EntryLineRow.tsx'
import { useLineChoices } from './lineChoices.ts'

export const emptyLine = (): FormLine => ({
  _key: crypto.randomUUID(),
  account_id: null,
  description: null,
  debit: 0,
  credit: 0,
})

export const isBlank = ({ account_id, debit, credit, description }: FormLine) =>
  !account_id && !debit && !credit && !description

interface EntryLinesProps {
  lines: readonly FormLine[]
  setLines: Dispatch<SetStateAction<FormLine[]>>
  currency: string
  className?: string
}

/** The lines of an entry as they are typed, with their totals. */
export function EntryLines({ lines, setLines, currency, className }: EntryLinesProps) {
  const { accounts } = useChartOfAccounts()
  const choices = useLineChoices()
  const tags = useTags('journal')
  const formats = useFinanceFormats()
  const table = useRef<HTMLDivElement>(null)
  const { totalDebits, totalCredits, difference, balanced } = journalTotals(lines)
  const active = accounts.filter(({ is_active }) => is_active)
  const change = (key: string, changes: Partial<FormLine>) =>
    setLines((now) => now.map((line) => (line._key === key ? { ...line, ...changes } : line)))

  const addLine = () => setLines((now) => [...now, emptyLine()])
  // The new line is where typing goes on.
  const count = useRef(lines.length)
  useEffect(() => {
    if (lines.length === count.current + 1) {
      const rows = table.current?.querySelectorAll('[data-line]') ?? []
      rows[rows.length - 1]?.querySelector('input')?.focus()
    }
    count.current = lines.length
  }, [lines.length])

  return (
    <div ref={table} className={cn('min-h-0 overflow-auto rounded-lg border bg-card', className)}>
      <div
        className={cn(
          lineGrid,
          'sticky top-0 z-10 h-9 border-b bg-card text-muted-foreground text-xs',
        )}
      >
        <span className="text-center">#</span>
        <span>Account</span>
        <span>Memo</span>
        <span className="pr-2.5 text-right">Debit</span>
        <span className="pr-2.5 text-right">Credit</span>
      </div>
      {lines.map((line, index) => (
        <EntryLineRow
          key={line._key}
          line={line}
          index={index}
          accounts={active}
          currency={currency}
          choices={choices}
          tags={tags}
          onChange={(changes) => change(line._key, changes)}
          onAmount={(side, amount) =>
            setLines((now) => setLineAmount(now, line._key, side, amount))
          }
          onRemove={
            lines.length > 2
              ? () => setLines((now) => now.filter(({ _key }) => _key !== line._key))
              : undefined
          }
          onNext={index === lines.length - 1 && !balanced ? addLine : undefined}
        />
      ))}
      <div className={cn(lineGrid, 'sticky bottom-0 h-11 border-t bg-card')}>
        <span />
        <div className="col-span-2 flex items-center justify-between gap-2">
          <Button variant="ghost" size="sm" onClick={addLine}>
            <Plus aria-hidden /> Add line
          </Button>
          <span role="status" className="font-medium">
            {difference !== 0 && (
              <span className="text-destructive">
                {formats.money(Math.abs(difference), currency)}{' '}
                {difference > 0 ? 'to credit' : 'to debit'}
              </span>
            )}
            {balanced && totalDebits > 0 && <span className="text-success">Balanced</span>}
          </span>
        </div>
        <span className="pr-2.5 text-right font-semibold tabular-nums">
          {formats.money(totalDebits, currency)}
        </span>
        <span className="pr-2.5 text-right font-semibold tabular-nums">
          {formats.money(totalCredits, currency)}
        </span>
      </div>
    </div>
  )
}
