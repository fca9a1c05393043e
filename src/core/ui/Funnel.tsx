import { Bar } from './Bar.tsx'
import { cn } from './cn.ts'
import { writeFigure } from './notation.ts'

interface FunnelProps {
  stages: readonly { label: string; count: number; pct: number; dropoff: number }[]
}

/** From the first stage to the last, and what was lost on the way. */
export function Funnel({ stages }: FunnelProps) {
  return (
    <ol className="flex flex-col gap-2">
      {stages.map(({ label, count, pct, dropoff }, place) => (
        <li key={label}>
          {dropoff > 0 && (
            <p
              className={cn(
                'pb-1 text-muted-foreground text-xs',
                dropoff > 50 && 'text-destructive',
                dropoff > 30 && dropoff <= 50 && 'text-warning',
              )}
            >
              ↓ {dropoff}% lost ({writeFigure((stages[place - 1]?.count ?? 0) - count)})
            </p>
          )}
          <p className="mb-1 flex justify-between">
            <span>{label}</span>
            <span className="tabular-nums">
              {writeFigure(count)} · {pct}%
            </span>
          </p>
          <Bar fraction={count && Math.max(pct / 100, 0.02)} />
        </li>
      ))}
    </ol>
  )
}
