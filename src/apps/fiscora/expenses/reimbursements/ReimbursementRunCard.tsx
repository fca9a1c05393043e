import { format, parseISO } from 'date-fns'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { momentText } from '../../kit/momentText.ts'
import { RunStatus } from './RunStatus.tsx'
import { methodLabel, type ReimbursementRun } from './useReimbursementRuns.ts'

interface ReimbursementRunCardProps {
  run: ReimbursementRun
  onOpen: () => void
}

export function ReimbursementRunCard({ run, onOpen }: ReimbursementRunCardProps) {
  const { money } = useFinanceFormats()
  const { run_number, status, exported_at, processed_at } = run
  return (
    <button
      type="button"
      onClick={onOpen}
      className="flex w-full items-center gap-4 rounded-lg border bg-card px-4 py-3 text-left transition-colors hover:border-input"
    >
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-2">
          <span className="font-semibold">{run_number || 'Reimbursement Run'}</span>
          <RunStatus status={status} />
          {exported_at && (
            <span className="text-muted-foreground text-xs">
              Exported {format(parseISO(exported_at), 'MMM d')}
            </span>
          )}
        </span>
        <span className="mt-0.5 block truncate text-muted-foreground">
          {[
            format(parseISO(run.payment_date), 'MMM d, yyyy'),
            plural(run.line_count, 'expense'),
            plural(run.employee_count, 'employee'),
            methodLabel(run.payment_method),
          ].join(' - ')}
        </span>
      </span>
      <span className="text-right">
        <span className="block font-semibold tabular-nums">
          {money(run.total_amount, run.currency)}
        </span>
        {processed_at && (
          <span className="text-muted-foreground text-xs">Posted {momentText(processed_at)}</span>
        )}
      </span>
    </button>
  )
}
