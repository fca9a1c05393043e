/*
 * Shows what one plan comes to as a list item with a heading and four tiles. The figures arrive
 * already worked out by `scenarioMetrics`; this code only formats them and takes the look from
 * `SCENARIO_CASES` by the plan's id.
 */
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useMoney } from '../../parts/money.ts'
import { runwayText } from '../round/roundOutcome.ts'
import { SCENARIO_CASES, type ScenarioId } from './plans.ts'
import type { scenarioMetrics } from './scenarioMetrics.ts'

/**
 * `scenarioMetrics` gives undefined for a plan without quarters, so `NonNullable` makes callers
 * drop such plans before they build a `Plan`.
 */
export type Plan = NonNullable<ReturnType<typeof scenarioMetrics>> & { scenario: ScenarioId }

export function ScenarioMetricsCard({ scenario, ...metrics }: Plan) {
  const { short } = useMoney()
  const { figure } = useNotation()
  const { label, subtitle, icon: Icon, color, tint } = SCENARIO_CASES[scenario]
  // Only a missing headcount becomes a dash; a team of 0 is still written as a number.
  const count = (value: number | undefined) => (value === undefined ? '—' : figure(value))
  // Each name is also the React key of its tile, so the four must stay distinct.
  const tiles = [
    ['Runway', runwayText(metrics.runway)],
    [`Cash at ${metrics.lastQuarter}`, short(metrics.cash)],
    ['ARR by then', short(metrics.arr)],
    ['Team', count(metrics.headcount)],
  ]
  return (
    <li>
      <Card className="flex h-full flex-col gap-3">
        <header className="flex items-center gap-3">
          <span className={cn('flex size-9 items-center justify-center rounded-md', color, tint)}>
            <Icon aria-hidden className="size-4" />
          </span>
          <div className="min-w-0">
            <h2 className={cn('font-medium', color)}>{label}</h2>
            <p className="truncate text-muted-foreground text-xs">{subtitle}</p>
          </div>
        </header>
        <dl className="grid grid-cols-2 gap-3">
          {tiles.map(([name, value]) => (
            <div key={name} className="min-w-0">
              <dt className="truncate text-muted-foreground text-xs">{name}</dt>
              <dd className="truncate font-semibold tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
      </Card>
    </li>
  )
}
