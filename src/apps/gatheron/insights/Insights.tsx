/*
 * Shows figures and charts for the recordings of a chosen period. The period is state above the
 * query, so choosing another one asks for the figures of that many days, and one answer feeds the
 * four figures and up to three charts. When the answer counts no recordings, an explanation takes
 * the place of the charts. Shares and minutes are worked out here from raw counts and seconds.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesColumn } from 'lucide-react'
import { useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { writeLength } from '../parts/length.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { type Insights as Figures, insightsOf } from '../records/transcripts.ts'

/**
 * Days written as strings, the form in which the control's value is held; Number turns '90' into
 * 90 for the query. The starting value of the state must be one of these, or no option matches it.
 */
const ranges = [
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]

/** What the workspace talked about, and who did the talking. */
export default function Insights() {
  const { workspaceId } = useGatheron()
  const [range, setRange] = useState('90')
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
        <p className="text-muted-foreground">Moods are read from words alone, never from voices.</p>
      </Toolbar>
      <QueryView
        query={useQuery(insightsOf(workspaceId, Number(range)))}
        failure="The figures could not be counted."
        loading={<LoadingFigures count={4} />}
        isEmpty={({ recordings }) => recordings === 0}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="Nothing was written down in this time"
            description="Once recordings are written down, you see here what they were about."
            className="m-auto"
          />
        }
      >
        {(figures) => <Charts figures={figures} />}
      </QueryView>
    </>
  )
}

/**
 * Drawn only when the figures have arrived and count at least one recording, so it has no loading
 * or empty state of its own.
 */
function Charts({ figures }: { figures: Figures }) {
  const { figure, shortDay } = useNotation()
  // Speakers and topics may be empty, and their charts are then left out, while the chart of weeks
  // is drawn regardless. Speech is rounded to whole minutes: 100 seconds become 2, and 20 seconds
  // become 0.
  const { sentiment, topics, speakers, weeks } = figures
  // Adds up the counts of all moods, not just the two shown, so the two shares need not make 100%
  // together.
  const read = Object.values(sentiment).reduce((sum, count) => sum + count, 0)
  // With 6 positive, 1 negative and 3 other counts, read is 10 and the shares are 60% and 10%. A
  // mood that is missing counts as 0. When nothing was counted a dash is shown, since 0 divided by
  // 0 would print NaN%.
  const share = (mood: 'positive' | 'negative') =>
    read > 0 ? `${Math.round(((sentiment[mood] ?? 0) / read) * 100)}%` : '—'
  return (
    <>
      <FigureRow>
        <Figure label="Meetings written down" value={figure(figures.recordings)} />
        <Figure label="Talked for" value={writeLength(figures.seconds)} />
        <Figure label="Positive words" value={share('positive')} />
        <Figure label="Negative words" value={share('negative')} />
      </FigureRow>
      <div className="grid shrink-0 gap-4 @3xl/view:grid-cols-2">
        <ChartCard
          title="Hours by week"
          kind="bar"
          data={weeks.map(({ week, hours }) => ({ week: shortDay(week), hours }))}
          xKey="week"
          series={[{ key: 'hours', label: 'Hours' }]}
          numberFormat={figure}
          hideLegend
        />
        {speakers.length > 0 && (
          <ChartCard
            title="Who spoke"
            kind="bar"
            data={speakers.map(({ name, seconds }) => ({
              name,
              minutes: Math.round(seconds / 60),
            }))}
            xKey="name"
            series={[{ key: 'minutes', label: 'Minutes' }]}
            numberFormat={figure}
            hideLegend
          />
        )}
        {topics.length > 0 && (
          <ChartCard
            title="What it was about"
            kind="bar"
            data={topics}
            xKey="name"
            series={[{ key: 'count', label: 'Meetings' }]}
            numberFormat={figure}
            hideLegend
          />
        )}
      </div>
    </>
  )
}
