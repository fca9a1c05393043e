/*
 * Shows the matters that are not closed as one stacked bar with a legend, and below it the share
 * that is on schedule. The stages are built once from `matterStatuses` and the figures, then drawn
 * twice: the bar leaves out empty stages, the legend keeps them.
 */
import { ChartNoAxesColumn, TrendingUp } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { onSchedule, type PracticeFigures } from '#lib/legal/figures.ts'
import { matterStatuses } from '#lib/legal/practice.ts'
import { sum } from '#lib/number.ts'
import { CardHead } from './CardHead.tsx'

/** How many matters stand where, and how many of them are on time. */
export function JurivaMattersPipeline({ figures }: { figures: PracticeFigures }) {
  const { figure } = useNotation()
  // Stages follow the order of `matterStatuses`, and a status that the figures do not mention
  // counts as 0.
  const stages = Object.entries(matterStatuses)
    .filter(([status]) => status !== 'closed')
    .map(([status, { label, color }]) => ({ label, color, count: figures.statuses[status] ?? 0 }))
  // The whole against which the segments are measured: counts of 3, 1 and 0 give widths of 75% and
  // 25% and no third segment. If all are 0, the filter on the bar leaves nothing to draw, so 0 is
  // never divided by 0.
  const all = sum(stages.map(({ count }) => count))
  // Null is tested by identity further down, so a share of 0 reads "0%" and not "No matter is
  // open".
  const share = onSchedule(figures)
  return (
    <Card className="flex flex-col gap-4">
      <CardHead title="Matters Pipeline" icon={ChartNoAxesColumn} />
      <div className="flex h-3 overflow-hidden rounded-full bg-accent">
        {stages
          .filter(({ count }) => count > 0)
          .map(({ label, color, count }) => (
            <Tooltip key={label} content={`${label}: ${count}`}>
              <span
                role="img"
                aria-label={`${label}: ${count}`}
                className="h-full transition-opacity hover:opacity-80"
                style={{ background: color, width: `${(count / all) * 100}%` }}
              />
            </Tooltip>
          ))}
      </div>
      <ul className="flex flex-wrap gap-x-5 gap-y-2">
        {stages.map(({ label, color, count }) => (
          <li key={label} className="flex items-center gap-2">
            <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
            {label} <span className="font-semibold tabular-nums">{figure(count)}</span>
          </li>
        ))}
      </ul>
      <p className="mt-auto flex items-center gap-2 border-t pt-3 text-muted-foreground">
        <TrendingUp aria-hidden className="size-4 text-success" />
        {share === null ? (
          'No matter is open'
        ) : (
          <span>
            <span className="font-semibold text-foreground">{share}%</span> matters progressing on
            schedule
          </span>
        )}
      </p>
    </Card>
  )
}
