import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'

export interface FunnelStage {
  stage: string
  count: number
  fill: string
}

/** How many signers come as far as each step, and where the others stop. */
export function SignerFunnel({ stages }: { stages: readonly FunnelStage[] }) {
  const base = stages[0]?.count || 1
  const last = stages.at(-1)
  return (
    <Card className="flex flex-col gap-3">
      <h2 className="font-medium">Signer Funnel</h2>
      <ol className="flex flex-col gap-1.5">
        {stages.map(({ stage, count, fill }, i) => {
          const before = stages[i - 1]?.count ?? 0
          const dropOff = before > 0 ? Math.round(((before - count) / before) * 100) : 0
          return (
            <li key={stage}>
              {dropOff > 0 && (
                <p
                  className={cn(
                    'mb-1 text-xs',
                    dropOff > 30
                      ? 'text-destructive'
                      : dropOff > 15
                        ? 'text-warning'
                        : 'text-muted-foreground',
                  )}
                >
                  {dropOff}% drop-off
                </p>
              )}
              <div className="flex items-center gap-3">
                <div className="flex-1">
                  <div
                    className="flex min-w-24 items-center justify-between gap-3 rounded-md px-3 py-1.5"
                    style={{
                      width: `${(count / base) * 100}%`,
                      background: `color-mix(in oklab, ${fill} 24%, transparent)`,
                    }}
                  >
                    <span className="truncate">{stage}</span>
                    <span className="font-semibold tabular-nums">{count}</span>
                  </div>
                </div>
                <span className="w-10 text-right text-muted-foreground tabular-nums">
                  {Math.round((count / base) * 100)}%
                </span>
              </div>
            </li>
          )
        })}
      </ol>
      {stages.length > 1 && last && (
        <p className="border-t pt-3 text-muted-foreground">
          Overall Conversion: {Math.round((last.count / base) * 100)}% ({last.count} of {base})
        </p>
      )}
    </Card>
  )
}
