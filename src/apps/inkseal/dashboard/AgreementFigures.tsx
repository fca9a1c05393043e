import { useFrame } from '#core/frame/useFrame.ts'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { listPlace } from '../parts/listPlace.ts'
import type { AgreementState, AgreementTotals } from '../records/agreements.ts'

/** How many agreements stand where. Each figure leads to those it counts. */
export function AgreementFigures({ totals }: { totals: AgreementTotals }) {
  const { open } = useFrame()
  const figures: { state: AgreementState; label: string; value: number; ink?: string }[] = [
    { state: 'waiting', label: 'Being signed', value: totals.waiting },
    { state: 'overdue', label: 'Overdue', value: totals.overdue, ink: 'text-destructive' },
    { state: 'draft', label: 'Drafts', value: totals.draft },
    { state: 'completed', label: 'Done in 30 days', value: totals.lately },
  ]
  return (
    <div className="grid @xl:grid-cols-4 grid-cols-2 overflow-hidden rounded-lg border bg-card @xl:divide-x">
      {figures.map(({ state, label, value, ink }) => (
        <button
          key={state}
          type="button"
          onClick={() => open(listPlace({ state }))}
          className="px-4 py-3 text-left transition-colors hover:bg-muted focus-visible:-outline-offset-2"
        >
          <span className="block truncate text-muted-foreground text-xs">{label}</span>
          <span
            className={cn(
              'mt-1 block font-semibold text-2xl tabular-nums tracking-tight',
              value > 0 && ink,
            )}
          >
            {writeFigure(value)}
          </span>
        </button>
      ))}
    </div>
  )
}
