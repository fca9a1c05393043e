import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { momentText } from '../approvals/momentText.ts'
import type { PaymentRun } from './paymentRuns.ts'
import { RunStatus } from './RunStatus.tsx'

interface PaymentRunCardProps {
  run: PaymentRun
  onOpen: () => void
}

const day = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric' })

export function PaymentRunCard({ run, onOpen }: PaymentRunCardProps) {
  const formats = useFinanceFormats()
  const { run_number, exported_at, processed_at } = run
  return (
    <button
      type="button"
      aria-label={`Open payment run ${run_number || run.id}`}
      onClick={onOpen}
      className="flex w-full items-center gap-4 rounded-lg border bg-card px-4 py-3 text-left transition-colors hover:border-input"
    >
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-2">
          <span className="font-semibold">{run_number || 'Payment Run'}</span>
          <RunStatus status={run.status} />
          {exported_at && (
            <span className="text-muted-foreground text-xs">
              Exported {day.format(new Date(exported_at))}
            </span>
          )}
        </span>
        <span className="mt-0.5 block truncate text-muted-foreground">
          {formats.day(run.payment_date)} · {plural(run.line_count, 'bill')} ·{' '}
          {run.payment_method.replace('_', ' ')}
        </span>
      </span>
      <span className="text-right">
        <span className="block font-semibold tabular-nums">
          {formats.money(run.total_amount, run.currency)}
        </span>
        {processed_at && (
          <span className="text-muted-foreground text-xs">Posted {momentText(processed_at)}</span>
        )}
      </span>
    </button>
  )
}
