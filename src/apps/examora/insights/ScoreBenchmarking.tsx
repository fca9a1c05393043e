/*
 * Compares the assessments of one workspace in figures, a table and charts. Each table row is
 * joined from three reads: the figures give average and count, the list of assessments gives the
 * title, and the benchmarks give the percentiles. Opening a row puts its id into `chosen`, and the
 * figures on top and the chart of scores then follow that assessment; opening it again goes back
 * to the whole. The column "Beside all" keeps measuring against the whole workspace, whatever is
 * chosen. The charts by month and by test do not follow the choice either.
 */
import { Target } from 'lucide-react'
import { useMemo, useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import { useAssessmentFigures, useBenchmarks, useSections, useSpread } from '../records/figures.ts'

interface Row {
  id: string
  title: string
  average: number
  scored: number
  /**
   * Percentiles by position: P25, P50, P75, P90. Empty while the benchmarks are loading or have
   * nothing for this assessment.
   */
  marks: number[]
}

/** The workspace's assessments beside each other. Averages of whole industries are known to nobody here. */
export default function ScoreBenchmarking() {
  const { workspaceId } = useExamora()
  const { figure, inWords } = useNotation()
  const { assessments } = useExamoraAssessments(workspaceId)
  const figures = useAssessmentFigures(workspaceId)
  const [chosen, setChosen] = useState<string>()
  // Read without an assessment, so it stays the yardstick for "Beside all" while `spread` below
  // follows the chosen row.
  const whole = useSpread(workspaceId).data
  const { marks, months = [] } = useBenchmarks(workspaceId).data ?? {}
  const sections = useSections(workspaceId).data ?? []
  const spread = useSpread(workspaceId, chosen).data
  // Stays undefined until the figures are there, which is not the same as an empty list: that one
  // means that nothing can be compared.
  const rows = useMemo(
    () =>
      figures.data?.flatMap(({ assessment_id, average, scored }): Row[] => {
        // Figures carry an id alone, so the title comes from the list of assessments. That list is
        // a read of its own, hence its place among the dependencies.
        const title = assessments.find(({ id }) => id === assessment_id)?.title
        // A row needs a title and an average. The average is held against null and not tested for
        // truth, so an assessment where everybody scored 0 keeps its row.
        return title && average !== null
          ? [{ id: assessment_id, title, average, scored, marks: marks?.[assessment_id] ?? [] }]
          : []
      }),
    [figures.data, assessments, marks],
  )
  // Without an average of the whole, the reference is 0 and each difference equals the average
  // itself: 72.4 shows as +72.4 until the spread has loaded.
  const reference = whole?.average ?? 0
  const columns = useMemo(
    (): Column<Row>[] => [
      {
        id: 'title',
        header: 'Assessment',
        minWidth: 220,
        sort: ({ title }) => title,
        cell: ({ title }) => <span className="truncate font-medium">{title}</span>,
      },
      {
        id: 'average',
        header: 'Average',
        width: 100,
        align: 'right',
        sort: ({ average }) => average,
        cell: ({ average }) => `${figure(average, 1)}%`,
      },
      ...['P25', 'P50', 'P75', 'P90'].map(
        (header, at): Column<Row> => ({
          id: header,
          header,
          width: 75,
          align: 'right',
          spare: 1,
          // `at` is the place of the header in the list above: P75 is the third, so it reads
          // `own[2]`. The order of the headers must stay that of `marks`.
          sort: ({ marks: own }) => own[at],
          // Compared with undefined, so that a percentile of 0 still shows as 0% and a missing one
          // leaves the cell empty.
          cell: ({ marks: own }) => own[at] !== undefined && `${figure(own[at], 0)}%`,
        }),
      ),
      {
        id: 'scored',
        header: 'Results',
        width: 100,
        align: 'right',
        sort: ({ scored }) => scored,
        cell: ({ scored }) => figure(scored),
      },
      {
        id: 'delta',
        header: 'Beside all',
        width: 120,
        align: 'right',
        // The reference is the same for each row, so this sorts as the column of averages does.
        sort: ({ average }) => average - reference,
        cell: ({ average }) => {
          const delta = average - reference
          // Differences are shown with one decimal, so anything under 0.05 would read as 0.0 and
          // gets no colour. With a reference of 70, an average of 70.3 is green and one of 69.7 is
          // red.
          const tone = Math.abs(delta) < 0.05 ? '' : delta > 0 ? 'text-success' : 'text-destructive'
          return (
            <span className={tone}>
              {delta > 0 ? '+' : ''}
              {figure(delta, 1)}
            </span>
          )
        },
      },
    ],
    [figure, reference],
  )
  // The loose comparison catches both undefined, while loading, and null, where there is no
  // average. A real 0 is still written as a percentage.
  const percent = (value: number | null | undefined) =>
    value == null ? 'No data' : `${figure(value, 1)}%`
  const name = rows?.find(({ id }) => id === chosen)?.title ?? 'All assessments'
  // Score bands are named by their position: bucket 0 is "0-10", bucket 1 is "11-20", bucket 9 is
  // "91-100". The charts by month and by test need at least two entries, as one alone compares
  // nothing, and the latter shows no more than the first eight.
  return (
    <>
      <FigureRow>
        <Figure label={name} value={percent(spread?.average)} detail="Average" />
        <Figure label="P25" value={percent(spread?.p25)} detail="A quarter stays below" />
        <Figure label="P50" value={percent(spread?.p50)} detail="Half stays below" />
        <Figure label="P75" value={percent(spread?.p75)} />
        <Figure label="P90" value={percent(spread?.p90)} />
      </FigureRow>
      <DataTable
        label="Assessments"
        columns={columns}
        rows={rows}
        query={figures}
        rowId={({ id }) => id}
        onOpen={({ id }) => setChosen(id === chosen ? undefined : id)}
        rowClass={({ id }) => (id === chosen ? 'bg-primary-tint' : undefined)}
        fill
        empty={
          <EmptyState
            icon={Target}
            title="Nothing to compare yet"
            description="Once there are results, you see here how each assessment compares to the others."
          />
        }
      />
      {spread && spread.count > 0 && (
        <ChartCard
          title={`Scores: ${name}`}
          kind="bar"
          xKey="band"
          hideLegend
          data={spread.buckets.map((people, i) => ({
            band: `${i ? i * 10 + 1 : 0}-${i * 10 + 10}`,
            people,
          }))}
          series={[{ key: 'people', label: 'People' }]}
          className="shrink-0"
        />
      )}
      <div className="grid shrink-0 gap-4 @3xl/view:grid-cols-2">
        {months.length > 1 && (
          <ChartCard
            title="By month"
            kind="line"
            xKey="month"
            data={months.map(({ month, ...scores }) => ({
              ...scores,
              month: inWords(`${month}T12:00:00`, { month: 'short' }),
            }))}
            series={[
              { key: 'p75', label: 'P75', color: 'var(--success)', isDashed: true },
              { key: 'average', label: 'Average', color: 'var(--primary)' },
              { key: 'p25', label: 'P25', color: 'var(--warning)', isDashed: true },
            ]}
            numberFormat={(value) => `${figure(value, 0)}%`}
          />
        )}
        {sections.length > 1 && (
          <ChartCard
            title="By test"
            kind="bar"
            xKey="section"
            hideLegend
            data={sections.slice(0, 8).map(({ section, average }) => ({ section, average }))}
            series={[{ key: 'average', label: 'Average' }]}
            numberFormat={(value) => `${figure(value, 0)}%`}
          />
        )}
      </div>
      <Notice>Industry averages: No data. These are your own candidates alone.</Notice>
    </>
  )
}
