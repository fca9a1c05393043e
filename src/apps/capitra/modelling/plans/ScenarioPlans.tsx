/*
 * Reads the quarters of all three plans for the active round, reduces each to its metrics and
 * shows them as cards and a comparison. The control picks whose quarters are listed below; its key
 * remounts that list on a switch, so no local state passes between plans.
 */
import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { plans, SCENARIO_CASES, type ScenarioId } from './plans.ts'
import { QuarterlyProjection } from './QuarterlyProjection.tsx'
import { RunwayComparison } from './RunwayComparison.tsx'
import { ScenarioMetricsCard } from './ScenarioMetricsCard.tsx'
import { scenarioMetrics } from './scenarioMetrics.ts'

/**
 * The key order here sets the order of the cards, the control's options and the comparison.
 */
const ids = Object.keys(SCENARIO_CASES) as ScenarioId[]

/** Three futures side by side, quarter by quarter. */
export default function ScenarioPlans() {
  const { id } = useFundraiseState().activeRound
  const [shown, setShown] = useState<ScenarioId>('base')
  const lists = {
    best: plans.best.records.useList(id).rows,
    base: plans.base.records.useList(id).rows,
    worst: plans.worst.records.useList(id).rows,
  }
  // A plan without quarters drops out here, yet stays selectable below so that its first quarter
  // can be entered.
  const metrics = ids.flatMap((scenario) => {
    const found = scenarioMetrics(lists[scenario])
    return found ? [{ scenario, ...found }] : []
  })
  return (
    <>
      {metrics.length > 0 && (
        <ul className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-3">
          {metrics.map((one) => (
            <ScenarioMetricsCard key={one.scenario} {...one} />
          ))}
        </ul>
      )}
      <SegmentedControl
        label="Plan"
        options={ids.map((value) => ({ value, label: SCENARIO_CASES[value].label }))}
        value={shown}
        onValueChange={setShown}
      />
      <QuarterlyProjection key={shown} register={plans[shown]} />
      {metrics.length > 1 && <RunwayComparison plans={metrics} />}
    </>
  )
}
