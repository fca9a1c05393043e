/*
 * Compares sources of leads by what they won and what they cost, as a sortable table with a bar
 * chart under it. The stored sources are turned into LeadSource records with costs converted by
 * useConverted, the deals are cut to the last twelve months, and computeSourceRoi joins the two
 * into one entry per row. The chart uses the same entries, reduced to sources that won something.
 * The period picker of the screen has no say here.
 */
import { Settings2 } from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { type Deal, halfUp } from '#lib/deals/deal.ts'
import { type Clock, filterDealsByPeriod } from '#lib/deals/figures.ts'
import { computeSourceRoi, type LeadSource, type SourceRoi } from '#lib/deals/sourceFigures.ts'
import { useShortMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { sources } from '../records/pipelines.ts'
import { useConverted } from './figuresOf.ts'
import { Later } from './Later.tsx'
import { Dot, Panel } from './Panel.tsx'

interface LeadSourceRoiPanelProps {
  deals: readonly Deal[]
  clock: Clock
}

/** What each source of leads brought in a year, against a year of its cost. */
export function LeadSourceRoiPanel({ deals, clock }: LeadSourceRoiPanelProps) {
  const { workspaceId, canEdit, isSample } = useCrm()
  const { open } = useFrame()
  const money = useShortMoney()
  const { rows } = sources.useList(workspaceId)
  const inSums = useConverted()
  // The stored cost may be empty or no number; `|| 0` turns either into 0 before it is converted.
  // A missing icon falls back to 'zap'.
  const known = rows.map(
    (row): LeadSource => ({
      id: row.id,
      name: row.name,
      color: row.color,
      icon: row.icon || 'zap',
      // Without a rate, a cost in another currency is unknown, not nothing.
      monthlyCost: inSums(Number(row.monthly_cost) || 0, row.currency) ?? 0,
      isActive: row.is_active,
      position: row.position,
    }),
  )
  // Only this step is memoized. `known` is a new array on each render, so a memo around
  // computeSourceRoi that depended on it would never hold.
  const year = useMemo(() => filterDealsByPeriod(deals, '12m', clock.now), [deals, clock])
  const entries = computeSourceRoi(known, year)
  // Grows while the map below runs, so the running total follows the order of `entries`: revenues
  // of 500, 300 and 200 give 500, 800 and 1000. Sources without revenue are dropped first, as they
  // would only repeat the total before them.
  let running = 0
  const earning = entries
    .filter(({ wonRevenue }) => wonRevenue > 0)
    .map(({ source, wonRevenue }) => {
      running += wonRevenue
      return { name: source.name, value: wonRevenue, cumulative: running }
    })
  // Takes a percentage, not a fraction: 42 is written as 42%. An undefined value becomes a dash,
  // which keeps "can't be told" apart from a true 0%.
  const percent = (value: number | undefined) =>
    value === undefined ? '—' : `${writeFigure(halfUp(value))}%`
  const amount = (value: number | undefined) => (value === undefined ? '—' : money(value))
  // In each column `sort` returns the raw figure and `cell` the written one, so that rows are
  // ordered by size and not by their text.
  const columns: Column<SourceRoi>[] = [
    {
      id: 'source',
      header: 'Source',
      sort: ({ source }) => source.name,
      cell: ({ source }) => (
        <span className="flex items-center gap-2">
          <Dot color={source.color} />
          <span className="truncate">{source.name}</span>
          {!source.isActive && <span className="text-muted-foreground text-xs">off</span>}
        </span>
      ),
    },
    {
      id: 'deals',
      header: 'Deals',
      align: 'right',
      width: 88,
      sort: ({ totalDeals }) => totalDeals,
      cell: ({ totalDeals }) => writeFigure(totalDeals),
    },
    {
      id: 'pipeline',
      header: 'Pipeline',
      align: 'right',
      sort: ({ pipelineValue }) => pipelineValue,
      cell: ({ pipelineValue }) => money(pipelineValue),
    },
    {
      id: 'won',
      header: 'Won',
      align: 'right',
      sort: ({ wonRevenue }) => wonRevenue,
      cell: ({ wonRevenue, wonDeals }) => (
        <span title={`${wonDeals} deals`}>{money(wonRevenue)}</span>
      ),
    },
    {
      id: 'rate',
      header: 'Win rate',
      align: 'right',
      width: 104,
      sort: ({ winRate }) => winRate,
      cell: ({ winRate }) => percent(winRate),
    },
    {
      id: 'cycle',
      header: 'Cycle',
      align: 'right',
      width: 88,
      sort: ({ avgCycleDays }) => avgCycleDays,
      cell: ({ avgCycleDays }) => `${avgCycleDays}d`,
    },
    {
      id: 'cost',
      header: 'Cost a year',
      align: 'right',
      // Sorts by the monthly cost though the cell shows twelve times that; the factor is the same
      // for all rows, so the order is too.
      sort: ({ source }) => source.monthlyCost,
      // A cost of 100 a month reads as 1200 a year. At 0 a dash is shown, which covers both a
      // source without a cost and one whose cost could not be converted.
      cell: ({ source }) => (source.monthlyCost ? money(source.monthlyCost * 12) : '—'),
    },
    {
      id: 'win',
      header: 'Cost per win',
      align: 'right',
      // Undefined is handed on as null and not as 0, since 0 would be a real figure, a win that
      // cost nothing.
      sort: ({ costPerWin }) => costPerWin ?? null,
      cell: ({ costPerWin }) => amount(costPerWin),
    },
    {
      id: 'roi',
      header: 'Return',
      align: 'right',
      width: 104,
      sort: ({ roi }) => roi ?? null,
      // Three cases: no colour where the return is undefined, red below zero, green from zero up.
      // The test for undefined must come first, as the comparison needs a number.
      cell: ({ roi }) => (
        <span className={roi === undefined ? '' : roi < 0 ? 'text-destructive' : 'text-success'}>
          {percent(roi)}
        </span>
      ),
    },
  ]
  // The table keeps its own text for when it is empty, while the chart is left out altogether if
  // no source has won revenue. Later draws the chart after the table, so that sorting and reading
  // needn't wait for it.
  return (
    <div className="flex flex-col gap-4">
      <Panel
        title="Lead Source ROI"
        actions={
          <>
            <span className="text-muted-foreground text-xs">Last 12 months</span>
            {canEdit && !isSample && (
              <Button variant="outline" size="sm" onClick={() => open('settings/sources')}>
                <Settings2 aria-hidden />
                Sources and costs
              </Button>
            )}
          </>
        }
      >
        <DataTable
          label="Lead sources"
          columns={columns}
          rows={entries}
          rowId={({ source }) => source.id}
          empty={
            <p className="py-6 text-center text-muted-foreground">
              Name where your leads come from, and see which source pays.
            </p>
          }
        />
      </Panel>
      <Later>
        {earning.length > 0 && (
          <ChartCard
            title="Revenue by source"
            description="Each beside the running total, the largest first"
            kind="bar"
            data={earning}
            xKey="name"
            series={[
              { key: 'value', label: 'Revenue', color: '#14b8a6' },
              { key: 'cumulative', label: 'Cumulative', color: '#94a3b8' },
            ]}
            numberFormat={money}
          />
        )}
      </Later>
    </div>
  )
}
