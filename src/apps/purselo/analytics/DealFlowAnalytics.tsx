/*
 * Turns the deals of the workspace into figures, a funnel, monthly counts and breakdowns by stage,
 * sector and reason. Nearly all of it is computed in the browser from `useDealFlowState`; only the
 * days in each stage come from a database function, through a query of their own. The top figures
 * are summed in one memo, and the smaller panels each read the state again and group the deals for
 * themselves. Without deals, none of the panels is mounted.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesCombined } from 'lucide-react'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Bar } from '#core/ui/Bar.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { counted, useNotation, writeFigure } from '#core/ui/notation.ts'
import { Panel } from '#core/ui/Panel.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { exactSum } from '#lib/number.ts'
import { useZone } from '../activities/useZone.ts'
import { SectorTag } from '../parts/marks.tsx'
import { Millions, useMillions } from '../parts/money.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import { ConversionFunnelPanel } from './ConversionFunnelPanel.tsx'
import { DealVelocityPanel } from './DealVelocityPanel.tsx'

/** How deals move through the fund's pipeline, and where they stay. */
export default function DealFlowAnalytics() {
  const { deals, stages, today } = useDealFlowState()
  const zone = useZone()
  const { millions, whole } = useMillions()
  const { figure } = useNotation()
  // One pass groups the deals by outcome, and the sums are worked out again only when the list
  // itself changes.
  const sums = useMemo(() => {
    const by = Map.groupBy(deals, ({ outcome }) => outcome)
    // The names in the array and the names in the pattern have to stay in the same order, as they
    // are matched by position. A group that has no deals is missing from the map, and the default
    // turns it into an empty list.
    const [open = [], invested = [], passed = []] = ['active', 'invested', 'passed'].map(
      (outcome) => by.get(outcome),
    )
    // A check of 2,000,000 at a probability of 25 adds 500,000 to `weighted`. `decided` leaves out
    // open deals, so 3 invested and 5 passed show as 38% of 8, and the share is only written when
    // `decided` is above zero.
    return {
      open: open.length,
      planned: exactSum(open.map(({ checkSize }) => checkSize)),
      weighted: exactSum(open.map(({ checkSize, probability }) => (checkSize * probability) / 100)),
      invested: invested.length,
      decided: invested.length + passed.length,
      passed,
    }
  }, [deals])
  // This return stands below all the hooks, since React needs them to run in the same order on
  // every render, with or without deals.
  if (deals.length === 0) {
    return (
      <EmptyState
        icon={ChartNoAxesCombined}
        title="No figures yet"
        description="The funnel and the months fill with your first deals."
        className="m-auto"
      />
    )
  }
  return (
    <>
      <FigureRow>
        <Figure label="Open deals" value={figure(sums.open)} />
        <Figure
          label="Planned checks"
          value={millions(sums.planned)}
          exact={whole(sums.planned)}
          detail="Of all open deals"
        />
        <Figure
          label="Weighted"
          value={millions(sums.weighted)}
          exact={whole(sums.weighted)}
          detail="By their probability"
        />
        <Figure
          label="Invested"
          value={figure(sums.invested)}
          detail={
            sums.decided > 0
              ? `${Math.round((sums.invested / sums.decided) * 100)}% of what was decided`
              : 'Nothing decided yet'
          }
        />
      </FigureRow>
      <div className="grid @4xl/view:grid-cols-2 items-start gap-4">
        <ConversionFunnelPanel deals={deals} stages={stages} />
        <DealVelocityPanel deals={deals} today={today} zone={zone} />
        <div className="flex flex-col gap-4">
          <StageTimes />
          <PassReasons />
        </div>
        <BySector />
      </div>
    </>
  )
}

/**
 * The workspace is part of the key, so the times of one workspace are not shown for another.
 */
const stageTimes = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['purselo-stage-times', workspaceId ?? null],
    tables: ['purselo_activities'],
    enabled: Boolean(workspaceId),
    // The fallback satisfies the argument's type; without a workspace `enabled` is false.
    read: () => callDatabase('purselo_stage_times', { p_workspace_id: workspaceId ?? '' }),
  })

/** Counted by the database, from every move that there was. */
function StageTimes() {
  const { workspaceId, stages } = useDealFlowState()
  const { figure } = useNotation()
  // `QueryView` gets the whole query and calls the function below it with the times.
  const query = useQuery(stageTimes(workspaceId))
  return (
    <Panel title="Days in Each Stage">
      <QueryView query={query} failure="The times could not be read.">
        {(times) => {
          // The longest time fills its bar and the others are measured against it: 12, 6 and 3
          // days give 1, 0.5 and 0.25. The 1 keeps the divisor above zero when all times are 0 or
          // the list is empty.
          const most = Math.max(1, ...times.map(({ days }) => days))
          // Going through the stages gives the rows the order of the pipeline. A stage without a
          // time is left out, and so is a time whose stage is not in the list. Where both objects
          // have a field of the same name, the one from `time` wins.
          const shown = stages.flatMap((stage) => {
            const time = times.find(({ stage_id }) => stage_id === stage.id)
            return time ? [{ ...stage, ...time }] : []
          })
          // The list is also empty when times exist but none belongs to a current stage.
          if (shown.length === 0) {
            return (
              <p className="text-muted-foreground">Known once deals have moved to other stages.</p>
            )
          }
          return (
            <ul className="flex flex-col gap-2">
              {shown.map(({ id, name, color, days, moves }) => (
                <li key={id}>
                  <p className="mb-1 flex justify-between gap-3">
                    <span className="truncate">{name}</span>
                    <span className="tabular-nums" title={counted(moves, 'move')}>
                      {figure(days)} days
                    </span>
                  </p>
                  <Bar fraction={days / most} color={color} />
                </li>
              ))}
            </ul>
          )
        }}
      </QueryView>
    </Panel>
  )
}

/**
 * Counts deals of every outcome, so the checks in this table also include invested and passed
 * deals, unlike the planned checks at the top.
 */
function BySector() {
  const { deals } = useDealFlowState()
  // The sectors with the most deals come first and the list ends after 12, so the columns need not
  // add up to the whole pipeline. Sectors with equal counts stay in the order in which they first
  // appear among the deals. The array sorted here is a new one, so the shared `deals` are not
  // reordered.
  const rows = useMemo(
    () =>
      [...Map.groupBy(deals, ({ sector }) => sector)]
        .map(([sector, own]) => ({
          sector,
          count: own.length,
          invested: own.filter(({ outcome }) => outcome === 'invested').length,
          planned: exactSum(own.map(({ checkSize }) => checkSize)),
        }))
        .sort((a, b) => b.count - a.count)
        .slice(0, 12),
    [deals],
  )
  return (
    <Panel title="By Sector">
      <table className="w-full tabular-nums">
        <thead className="text-muted-foreground text-xs">
          <tr>
            <th className="pb-1 text-left font-normal">Sector</th>
            <th className="pb-1 text-right font-normal">Deals</th>
            <th className="pb-1 text-right font-normal">Invested</th>
            <th className="pb-1 text-right font-normal">Checks</th>
          </tr>
        </thead>
        <tbody>
          {rows.map(({ sector, count, invested, planned }) => (
            <tr key={sector}>
              <td className="py-0.5">
                <SectorTag sector={sector} />
              </td>
              <td className="text-right">{writeFigure(count)}</td>
              <td className="text-right">{writeFigure(invested)}</td>
              <td className="text-right">
                <Millions amount={planned} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
    </Panel>
  )
}

/** Why deals were passed on: what the fund could learn from. */
function PassReasons() {
  const { deals } = useDealFlowState()
  // Each fraction is a share of all passed deals and not of the rows shown: 5 of 20 give 0.25. As
  // only 8 reasons are kept, the bars can add up to less than the whole. With nothing passed there
  // are no groups, so the division by zero is not reached.
  const rows = useMemo(() => {
    const passed = deals.filter(({ outcome }) => outcome === 'passed')
    return [...Map.groupBy(passed, ({ outcomeReason }) => outcomeReason ?? 'No reason given')]
      .map(([reason, own]) => ({ reason, count: own.length, fraction: own.length / passed.length }))
      .sort((a, b) => b.count - a.count)
      .slice(0, 8)
  }, [deals])
  // Without a passed deal the panel disappears altogether, heading included.
  if (rows.length === 0) return null
  return (
    <Panel title="Why We Passed">
      <ul className="flex flex-col gap-2">
        {rows.map(({ reason, count, fraction }) => (
          <li key={reason}>
            <p className="mb-1 flex justify-between gap-3">
              <span className="truncate" title={reason}>
                {reason}
              </span>
              <span className="tabular-nums">{writeFigure(count)}</span>
            </p>
            <Bar fraction={fraction} />
          </li>
        ))}
      </ul>
    </Panel>
  )
}
