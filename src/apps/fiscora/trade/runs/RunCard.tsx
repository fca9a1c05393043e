import { writeShortDate, writeShortMoment } from '#core/ui/notation.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RunStatus } from './RunStatus.tsx'

interface RunCardProps {
  run: {
    status: string
    currency: string
    total_amount: number
    exported_at: string | null
    processed_at: string | null
  }
  title: string
  /** Where the run stands, for kinds that call it otherwise than they store it. */
  status?: string
  /** When, for what and how it pays. */
  summary: string
  /** For who can't see the card; otherwise its texts are read. */
  label?: string
  onOpen: () => void
}

/** A run in its list. */
export function RunCard({ run, title, status = run.status, summary, label, onOpen }: RunCardProps) {
  const { money } = useFinanceFormats()
  const { exported_at, processed_at } = run
  return (
    <button
      type="button"
      aria-label={label}
      onClick={onOpen}
      className="flex w-full items-center gap-4 rounded-lg border bg-card px-4 py-3 text-left transition-colors hover:border-input"
    >
      <span className="min-w-0 flex-1">
        <span className="flex flex-wrap items-center gap-2">
          <span className="font-semibold">{title}</span>
          <RunStatus status={status} />
          {exported_at && (
            <span className="text-muted-foreground text-xs">
              Exported {writeShortDate(exported_at)}
            </span>
          )}
        </span>
        <span className="mt-0.5 block truncate text-muted-foreground">{summary}</span>
      </span>
      <span className="text-right">
        <span className="block font-semibold tabular-nums">
          {money(run.total_amount, run.currency)}
        </span>
        {processed_at && (
          <span className="text-muted-foreground text-xs">
            Posted {writeShortMoment(processed_at)}
          </span>
        )}
      </span>
    </button>
  )
}
