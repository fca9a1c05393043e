import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import type { sumUpDesk } from '#lib/banking/reconcile/deskSums.ts'
import { plural } from '#lib/text.ts'

interface BalanceStripProps {
  opening: string
  closing: string
  sums: ReturnType<typeof sumUpDesk>
  lineCount: number
  currency: string
  money: (amount: number) => string
  onOpening: (text: string) => void
  onClosing: (text: string) => void
}

interface PartProps {
  label: string
  /** Only where there is room. */
  isExtra?: boolean
  children: ReactNode
}

const Part = ({ label, isExtra, children }: PartProps) => (
  <div className={cn('flex min-w-0 flex-col gap-1', isExtra && '@max-2xl:hidden')}>
    <span className="truncate text-muted-foreground text-xs">{label}</span>
    <div className="flex h-8 items-center">{children}</div>
  </div>
)

/** From the statement's opening to its closing balance, and what is left to explain. */
export function BalanceStrip({
  opening,
  closing,
  sums,
  lineCount,
  currency,
  money,
  onOpening,
  onClosing,
}: BalanceStripProps) {
  const isEven = closing !== '' && Math.abs(sums.difference) <= 0.01 + 1e-9
  const isDone = isEven && sums.open === 0
  return (
    <section aria-label="Balances" className="@container rounded-lg border bg-card px-4 py-2.5">
      <div className="grid @2xl:grid-cols-[7.5rem_1fr_1fr_7.5rem_1fr_1fr] grid-cols-2 gap-4 @md:grid-cols-[7.5rem_7.5rem_1fr_1fr]">
        <Part label="Opening balance">
          <NumericInput
            aria-label="Opening balance"
            value={opening}
            onChange={onOpening}
            currency={currency}
            allowNegative
            className="w-full"
          />
        </Part>
        <Part label="Money in" isExtra>
          <span className="truncate text-success tabular-nums" title={money(sums.moneyIn)}>
            {sums.moneyIn > 0 && '+'}
            {money(sums.moneyIn)}
          </span>
        </Part>
        <Part label="Money out" isExtra>
          <span className="truncate tabular-nums" title={money(sums.moneyOut)}>
            {sums.moneyOut > 0 && '−'}
            {money(sums.moneyOut)}
          </span>
        </Part>
        <Part label="Closing balance">
          <NumericInput
            aria-label="Closing balance"
            value={closing}
            onChange={onClosing}
            currency={currency}
            allowNegative
            className="w-full"
          />
        </Part>
        <Part label="Difference">
          <output
            className={cn(
              'truncate font-semibold tabular-nums',
              isEven ? 'text-success' : closing !== '' && 'text-destructive',
            )}
            title={money(sums.difference)}
          >
            {closing === '' ? '—' : money(sums.difference)}
          </output>
        </Part>
        <Part label="Left to explain">
          <output
            className={cn(
              'flex min-w-0 items-center gap-1.5 font-semibold',
              isDone && 'text-success',
            )}
          >
            {isDone && <Check aria-hidden className="size-4 shrink-0" />}
            <span className="truncate">
              {sums.open > 0 ? `${sums.open} of ${plural(lineCount, 'line')}` : 'Nothing'}
            </span>
          </output>
        </Part>
      </div>
    </section>
  )
}
