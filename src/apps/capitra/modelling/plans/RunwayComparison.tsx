/*
 * Draws one row for each plan it is given: label, runway in words, a bar and the cash left at the
 * last quarter. The bars share one scale, set by the longest runway in the list, so adding or
 * dropping a plan can change the length of the others.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { useMoney } from '../../parts/money.ts'
import { runwayText } from '../round/roundOutcome.ts'
import { SCENARIO_CASES } from './plans.ts'
import type { Plan } from './ScenarioMetricsCard.tsx'

/** How long the money lasts in each plan, against the longest. */
export function RunwayComparison({ plans }: { plans: readonly Plan[] }) {
  const { short } = useMoney()
  // With runways of 12, 18 and 24 months the fractions are 0.5, 0.75 and 1. If no runway is above
  // zero, the check below gives 0 instead of dividing.
  const longest = Math.max(...plans.map(({ runway }) => runway))
  return (
    <Panel title="Runway Comparison">
      <ul className="flex flex-col gap-4">
        {plans.map(({ scenario, runway, cash, lastQuarter }) => {
          const { label, color, bar } = SCENARIO_CASES[scenario]
          return (
            <li key={scenario} className="flex flex-col gap-1.5">
              <p className="flex justify-between gap-3">
                <span className={cn('font-medium', color)}>{label}</span>
                <span className="tabular-nums">{runwayText(runway)}</span>
              </p>
              <Bar fraction={longest > 0 ? runway / longest : 0} color={bar} className="h-2" />
              <p className="text-muted-foreground text-xs">
                {short(cash)} remaining at {lastQuarter}
              </p>
            </li>
          )
        })}
      </ul>
    </Panel>
  )
}
