/*
 * Shows how readers are spread over the stages from joining to leaving, as figures, a pie and a
 * table, next to the share that left by month. Most of it comes from the counted audience, but the
 * joins and departures of the last 30 days are summed from the list's days, a separate query. Both
 * sources meet in lifecycleInsights. The pie and the table draw from one sorted copy of the
 * stages, so they agree in order.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import type { Stage } from '#lib/marketing/audienceTally.ts'
import { percent } from '#lib/marketing/rates.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { listDaysOf } from '../../records/audiences.ts'
import { AdviceList } from '../parts/AdviceList.tsx'
import { useAudienceFigures } from '../parts/figureQueries.ts'
import { count, figureColumn } from '../parts/pieces.tsx'
import { AudienceView } from './AudienceView.tsx'
import { lifecycle, lifecycleInsights } from './readerRules.ts'

/**
 * Does two jobs: it gives each stage its label, and the order of its keys is the order of the
 * stages on the page. Moving an entry moves the stage in the pie and in the table.
 */
const names: Record<string, string> = {
  new: 'New',
  active: 'Active',
  engaged: 'Engaged',
  at_risk: 'At Risk',
  churned: 'Churned',
  reactivated: 'Reactivated',
}
/**
 * Object.keys returns text keys like these in the order in which they were written, which the
 * sorting below depends on.
 */
const order = Object.keys(names)
/**
 * A stage without a label is shown by its raw key, here as in the pie, so a new one stays visible.
 * The age overrides how figureColumn writes a value but keeps its sorting by the plain number.
 */
const columns: Column<Stage>[] = [
  { id: 'stage', header: 'Stage', minWidth: 140, cell: ({ stage }) => names[stage] ?? stage },
  figureColumn('count', 'Readers', 100),
  figureColumn('engagement', 'Average score', 130),
  figureColumn('age', 'Here for', 110, (age) => `${count(age)} days`),
]
/**
 * Needs a month such as "2024-03" and gives "Mar". The middle of the month at noon keeps the local
 * date within the month that was asked for.
 */
const monthName = (month: string) =>
  new Date(`${month}-15T12:00:00`).toLocaleDateString('en-US', { month: 'short' })

/** Where readers stand between joining and leaving. */
export default function Lifecycle() {
  const { workspaceId } = useMarketing()
  const { query } = useAudienceFigures()
  const { data: days = [] } = useQuery(listDaysOf(workspaceId, 30))
  // Both sums are 0 until the days have arrived, since an empty list stands in for them. The view
  // doesn't wait for that query.
  const lately = {
    joined: sum(days.map((day) => day.new_subscribers)),
    left: sum(days.map((day) => day.unsubscribes)),
  }
  return (
    <AudienceView query={query}>
      {({ stages, months, grades }) => {
        const known = lifecycle(stages)
        // Copied first, because sort works in place and would reorder the figures held by the
        // query. The arithmetic sends unknown stages to the end: indexOf gives -1 for them, and
        // (-1 + 99) % 99 is 98, whereas a known place such as 2 gives 101 % 99 and stays 2. That
        // holds as long as there are fewer than 99 names.
        const sorted = [...stages].sort(
          (a, b) => ((order.indexOf(a.stage) + 99) % 99) - ((order.indexOf(b.stage) + 99) % 99),
        )
        return (
          <>
            <FigureRow>
              <Figure label="Kept" value={`${known.retention}%`} />
              <Figure label="At risk" value={count(known.atRisk)} />
              <Figure label="Joined in 30 days" value={count(lately.joined)} />
              <Figure label="Left in 30 days" value={count(lately.left)} />
            </FigureRow>
            <AdviceList advice={lifecycleInsights(known, lately, grades.average)} />
            <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
              <ChartCard
                title="Stages"
                kind="pie"
                data={sorted.map(({ stage, count: readers }) => ({
                  name: names[stage] ?? stage,
                  value: readers,
                }))}
                xKey="name"
                series={[{ key: 'value', label: 'Readers' }]}
              />
              <ChartCard
                title="Left, by month"
                kind="bar"
                data={months.map(({ month, total, left }) => ({
                  month: monthName(month),
                  rate: percent(left, total),
                }))}
                xKey="month"
                series={[{ key: 'rate', label: 'Left' }]}
                unit="%"
                hideLegend
              />
            </div>
            <DataTable
              label="Stages"
              columns={columns}
              rows={sorted}
              rowId={({ stage }) => stage}
              empty={<p>No readers yet</p>}
            />
          </>
        )
      }}
    </AudienceView>
  )
}
