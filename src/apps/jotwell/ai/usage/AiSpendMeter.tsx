import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { AiSpend } from './useAiSpend.ts'

interface AiSpendMeterProps {
  usage: AiSpend | undefined
  loading: boolean
  /** Why there are no figures. */
  error?: Error | null
  onRetry?: () => void
}

/** How much of the month's budget is spent. */
export function AiSpendMeter({ usage, loading, error, onRetry }: AiSpendMeterProps) {
  if (error && !usage && !loading) {
    return (
      <p role="alert" className="text-muted-foreground text-xs">
        Your AI spend could not be read.{' '}
        <button type="button" onClick={onRetry} className="underline hover:text-foreground">
          Try again
        </button>
      </p>
    )
  }
  if (loading || !usage) return <p className="text-muted-foreground text-xs">Loading usage…</p>
  const { cap, totalSpend, reservedSpend, hardBlock, softWarnPct, scope } = usage
  const percent = Math.min(100, Math.round((totalSpend / Math.max(cap, 0.0001)) * 100))
  const isOver = percent >= 100
  const warns = percent >= softWarnPct
  return (
    <Tooltip
      content={
        <span className="flex flex-col tabular-nums">
          <span>Cap source: {scope}</span>
          <span>Reserved (in-flight): ${reservedSpend.toFixed(4)}</span>
          <span>Hard block: {hardBlock ? 'yes' : 'no'} at 100%</span>
          <span>Soft warn at {softWarnPct}%</span>
        </span>
      }
    >
      <div className="flex flex-col gap-1 text-xs">
        <div className="flex justify-between gap-2">
          <span className="text-muted-foreground">AI spend this month</span>
          <span className={cn('tabular-nums', isOver && 'text-destructive')}>
            ${totalSpend.toFixed(2)} / ${cap.toFixed(2)}
          </span>
        </div>
        <Bar
          fraction={percent / 100}
          color={isOver ? 'var(--destructive)' : warns ? 'var(--warning)' : 'var(--primary)'}
        />
      </div>
    </Tooltip>
  )
}
