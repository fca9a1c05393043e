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
import { useAssessmentFigures, useSpread } from '../records/figures.ts'

interface Row {
  id: string
  title: string
  average: number
  scored: number
}

/** The workspace's assessments beside each other. Averages of whole industries are known to nobody here. */
export default function ScoreBenchmarking() {
  const { workspaceId } = useExamora()
  const { figure } = useNotation()
  const { assessments } = useExamoraAssessments(workspaceId)
  const figures = useAssessmentFigures(workspaceId)
  const [chosen, setChosen] = useState<string>()
  const whole = useSpread(workspaceId).data
  const spread = useSpread(workspaceId, chosen).data
  const rows = useMemo(
    () =>
      figures.data?.flatMap(({ assessment_id, average, scored }): Row[] => {
        const title = assessments.find(({ id }) => id === assessment_id)?.title
        return title && average !== null ? [{ id: assessment_id, title, average, scored }] : []
      }),
    [figures.data, assessments],
  )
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
        sort: ({ average }) => average - reference,
        cell: ({ average }) => {
          const delta = average - reference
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
  const percent = (value: number | null | undefined) =>
    value == null ? 'No data' : `${figure(value, 1)}%`
  const name = rows?.find(({ id }) => id === chosen)?.title ?? 'All assessments'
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
      <Notice>Industry averages: No data. These are your own candidates alone.</Notice>
    </>
  )
}
