/*
 * Draws a bar for each fundraising stage and, below, the ratio between neighbouring stages. Both
 * parts read one list that joins the stage definitions with the current investor counts.
 */
import { Panel } from '#core/ui/Panel.tsx'
import { fundraiseStages } from '#lib/fundraising/records.ts'
import { percentOfWhole } from '#lib/number.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** How many stand in each stage now, and how each compares with the one before. */
export function PipelineFunnelCard() {
  const { investorsByStage } = useFundraiseState()
  // Keeps the order of fundraiseStages, which decides which stages count as neighbours in the
  // conversion row.
  const stages = fundraiseStages.map((stage) => ({
    ...stage,
    count: investorsByStage[stage.id].length,
  }))
  // The floor of 1 avoids dividing zero by zero when no stage holds anyone.
  const most = Math.max(1, ...stages.map(({ count }) => count))
  // Bars scale to the fullest stage: with counts of 10 and 4 they are 100% and 40% wide, and an
  // empty stage still gets 8% so its figure has room. Conversion divides the next stage's count by
  // this one's, so it can exceed 100%. Appending `26` as alpha needs six-digit hex colours.
  return (
    <Panel title="Pipeline Funnel">
      <ol className="flex flex-col gap-1.5">
        {stages.map(({ id, label, color, count }) => (
          <li key={id} className="flex items-center gap-2">
            <span className="w-24 shrink-0 truncate text-right text-muted-foreground text-xs">
              {label}
            </span>
            <span
              className="h-5 rounded-sm px-1.5 font-semibold text-white text-xs leading-5 tabular-nums"
              style={{
                width: `max(8%, ${(count / most) * 100}%)`,
                // Dark enough for white figures on every stage.
                background: `color-mix(in oklab, ${color} 78%, black)`,
              }}
            >
              {count}
            </span>
          </li>
        ))}
      </ol>
      <div className="border-t pt-3">
        <p className="mb-1.5 text-muted-foreground text-xs">Stage Conversion</p>
        <p className="flex flex-wrap items-center gap-1 text-xs tabular-nums">
          {stages.slice(0, -1).map(({ id, label, color, count }, i) => (
            <span key={id} className="flex items-center gap-1">
              {i > 0 && (
                <span aria-hidden className="text-muted-foreground">
                  →
                </span>
              )}
              <span
                title={`${label} to ${stages[i + 1]?.label}`}
                className="rounded-sm px-1.5 py-0.5"
                style={{ background: `${color}26` }}
              >
                {Math.round(percentOfWhole(stages[i + 1]?.count ?? 0, count))}%
              </span>
            </span>
          ))}
        </p>
      </div>
    </Panel>
  )
}
