/*
 * Shows figures, charts and a list per workflow for a chosen period. The runs are samples, as the
 * badge says, but the workflows come from the user's drawings. One call to computeRunAnalytics
 * works out everything on the page from these two and the period, so the figures, both charts and
 * the list agree with one another.
 */
import { useState } from 'react'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Toolbar } from '#core/ui/Page.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { computeRunAnalytics } from '../model/runAnalytics.ts'
import { sampleRuns } from '../model/samples.ts'
import { useDrawings } from '../useDrawings.ts'

/**
 * The values are handed to computeRunAnalytics as they are, so a new period must be one it
 * understands.
 */
const ranges = [
  { value: '7d', label: '7 days' },
  { value: '30d', label: '30 days' },
  { value: '90d', label: '90 days' },
]

/** What runs would add up to. */
export default function RunAnalytics() {
  const { workflows } = useDrawings()
  // Has to be one of the values in ranges, or no segment would be marked at first.
  const [range, setRange] = useState('7d')
  // Worked out anew on each render, so a change of period or drawings shows at once. avgDuration
  // is in milliseconds and is divided by 1000 for display: 2500 stands for 2.5 s.
  const sums = computeRunAnalytics(sampleRuns, workflows, range)
  return (
    <Page>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
        <Badge tone="outline">Sample: workflows don’t run yet</Badge>
      </Toolbar>
      <FigureRow>
        <Figure label="Runs" value={sums.total} />
        <Figure label="Success rate" value={`${sums.successRate}%`} />
        <Figure label="Failed" value={sums.failed} />
        <Figure label="Mean duration" value={`${writeFigure(sums.avgDuration / 1000, 1)} s`} />
      </FigureRow>
      <div className="grid grid-cols-1 gap-5 @2xl/view:grid-cols-2">
        <ChartCard
          title="Runs per day"
          kind="area"
          data={sums.timeSeries}
          xKey="label"
          series={[
            { key: 'success', label: 'Success', color: 'var(--success)' },
            { key: 'failed', label: 'Failed', color: 'var(--destructive)' },
          ]}
        />
        <ChartCard
          title="Durations"
          kind="bar"
          data={sums.durationBuckets}
          xKey="range"
          series={[{ key: 'count', label: 'Runs' }]}
          hideLegend
        />
      </div>
      <Card className="divide-y p-0">
        {sums.perWorkflow.map((row, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two workflows may share a name.
          <div key={i} className="flex flex-wrap items-center gap-4 px-4 py-2 tabular-nums">
            <span className="min-w-40 flex-1 truncate font-medium">{row.name}</span>
            <StatusBadge tone={row.status === 'active' ? 'success' : 'neutral'}>
              {row.status}
            </StatusBadge>
            <span>{row.runs} runs</span>
            <span>{row.errors} errors</span>
            <span className="w-12 text-right">{row.successRate}%</span>
          </div>
        ))}
      </Card>
    </Page>
  )
}
