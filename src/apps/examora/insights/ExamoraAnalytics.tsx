/*
 * Sums daily counts over a chosen period into headline figures and draws the activity and the
 * spread of scores below them. The period gives a start, which both queries and the filling of the
 * day axis share, so figures and charts cover the same span. Days and spread load separately: the
 * days decide whether the page shows figures, placeholders or a failure, while the spread only
 * fills in the average and the score bars.
 */
import { useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { sum } from '#lib/number.ts'
import { useExamora } from '../parts/useExamora.ts'
import { everyDay, useDays, useSpread } from '../records/figures.ts'
import { beginOf, type Period, periods } from './periods.ts'
import { TestQuality } from './TestQuality.tsx'

/** What happened in a period, and how well the tests measure. */
export default function ExamoraAnalytics() {
  const { workspaceId } = useExamora()
  const { figure, shortDay } = useNotation()
  const [period, setPeriod] = useState<Period>('30d')
  // Falsy when the period has no start, which is how the code below recognises the whole time.
  const since = beginOf(period)
  const days = useDays(workspaceId, since)
  // Only the data is taken, so while there is none the average reads as no data and the score
  // chart gets an empty list.
  const spread = useSpread(workspaceId, undefined, since).data
  const rows = days.data ?? []
  // Adds up one column over the loaded days.
  const of = (name: 'invited' | 'started' | 'completed' | 'passed' | 'scored') =>
    sum(rows.map((row) => row[name]))
  // The names on the left must keep the order of the calls on the right, since they are matched by
  // position alone.
  const [invited, started, completed, scored] = [
    of('invited'),
    of('started'),
    of('completed'),
    of('scored'),
  ]
  // Guards against dividing by zero: 3 of 8 gives 38%, while 0 of 0 gives the words instead of
  // NaN. Passed is measured against scored rather than completed, so a test without a score does
  // not lower it.
  const share = (part: number, whole: number) =>
    whole > 0 ? `${Math.round((100 * part) / whole)}%` : 'No data'
  // Whoever began in a week may have been invited before it: only the whole has a share.
  const shareOfAll = (part: number, whole: number) => (since ? undefined : share(part, whole))
  // Gives way to the failure only when there are no days at all; if a later fetch fails, the days
  // already loaded stay on screen. It has to come after the hooks, which must run on each render.
  if (days.error && !days.data) return <LoadFailure error={days.error} onRetry={days.refetch} />
  // The score bands are named by their index: 0 becomes 0-10, 1 becomes 11-20 and 9 becomes
  // 91-100, so only the first one starts on a round ten.
  return (
    <>
      <Toolbar>
        <SegmentedControl
          label="Period"
          value={period}
          onValueChange={setPeriod}
          options={[...periods]}
        />
      </Toolbar>
      {days.data ? (
        <FigureRow>
          <Figure label="Invited" value={figure(invited)} />
          <Figure label="Began" value={figure(started)} detail={shareOfAll(started, invited)} />
          <Figure
            label="Completed"
            value={figure(completed)}
            detail={shareOfAll(completed, started)}
          />
          <Figure
            label="Average"
            value={spread?.average == null ? 'No data' : `${figure(spread.average, 1)}%`}
          />
          <Figure label="Passed" value={share(of('passed'), scored)} />
        </FigureRow>
      ) : (
        <LoadingFigures count={5} />
      )}
      <div className="@container">
        <div className="grid @3xl:grid-cols-2 gap-3">
          <ChartCard
            title="Activity"
            kind="area"
            xKey="day"
            data={everyDay(rows, since).map((row) => ({ ...row, day: shortDay(row.day) }))}
            series={[
              { key: 'invited', label: 'Invited' },
              { key: 'completed', label: 'Completed' },
            ]}
          />
          <ChartCard
            title="Scores"
            kind="bar"
            xKey="band"
            hideLegend
            data={(spread?.buckets ?? []).map((people, i) => ({
              band: `${i ? i * 10 + 1 : 0}-${i * 10 + 10}`,
              people,
            }))}
            series={[{ key: 'people', label: 'People' }]}
          />
        </div>
      </div>
      <TestQuality />
    </>
  )
}
