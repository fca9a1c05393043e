/*
 * Draws the practice's figures as four numbers and three charts. One query brings the counts, and
 * `QueryView` holds the page back until it has them; hours and currency come from two further
 * queries that may arrive later or fail without taking the page down. Nothing is written from
 * here.
 */
import { ChartCard, preloadCharts } from '#core/ui/ChartCard.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { onSchedule } from '#lib/legal/figures.ts'
import { writeDuration } from '#lib/legal/hours.ts'
import { matterStatuses, practiceLabel } from '#lib/legal/practice.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useFigures } from '../records/figures.ts'
import { useBooks, usePracticeTime } from '../records/hours.ts'

// Runs once when this module is loaded, before the component first renders, so the chart code can
// be on its way while the figures are still being read.
preloadCharts()

/** How the practice grows, what it works on, and what that brings. All of it is counted from its rows. */
export default function JurivaAnalytics() {
  const { scopeId } = useJuriva()
  // `inWords` gets the fifteenth of a month at noon UTC below, so no time zone can push it into a
  // neighbouring month: 2031-03 becomes 2031-03-15T12:00:00Z, which is March everywhere. The first
  // at midnight would read as February west of Greenwich.
  const { money, inWords } = useNotation()
  const query = useFigures(scopeId)
  const books = useBooks(scopeId)
  // Until this has data, both figures about worked time show a dash instead of a zero that would
  // look like a real count.
  const time = usePracticeTime(scopeId, 30)
  // The dollar stands in only while the books aren't loaded or name no currency.
  const currency = books.data?.currency ?? 'USD'
  // Practice areas are sorted with the largest count first and hold just what the figures contain.
  // Statuses keep the order of `matterStatuses`, and one without matters still gets its bar, with
  // 0.
  return (
    <>
      <PracticeMark />
      <QueryView
        query={query}
        failure="The figures could not be loaded."
        loading={<Skeleton className="h-96" />}
      >
        {(figures) => {
          // Null means there is no share to tell and is written as a dash, whereas a share of 0
          // still reads 0%.
          const share = onSchedule(figures)
          return (
            <>
              <FigureRow>
                <Figure label="Open matters" value={figures.open} />
                <Figure label="On schedule" value={share === null ? '—' : `${share}%`} />
                <Figure
                  label="Worked in 30 days"
                  value={time.data ? writeDuration(time.data.minutes) : '—'}
                />
                <Figure
                  label="Worth of it"
                  value={time.data ? money(time.data.value, currency) : '—'}
                />
              </FigureRow>
              <ChartCard
                title="Opened and closed"
                description="Matters by month"
                kind="bar"
                xKey="name"
                series={[
                  { key: 'opened', label: 'Opened' },
                  { key: 'closed', label: 'Closed' },
                ]}
                data={figures.byMonth.map(({ month, ...counts }) => ({
                  name: inWords(`${month}-15T12:00:00Z`, { month: 'short' }),
                  ...counts,
                }))}
              />
              <div className="grid grid-cols-1 @3xl/view:grid-cols-2 gap-3">
                <ChartCard
                  title="Practice areas"
                  description="Open matters"
                  kind="pie"
                  xKey="name"
                  series={[{ key: 'count', label: 'Matters' }]}
                  data={Object.entries(figures.practices)
                    .sort(([, a], [, b]) => b - a)
                    .map(([area, count]) => ({ name: practiceLabel(area), count }))}
                />
                <ChartCard
                  title="Where matters stand"
                  kind="bar"
                  hideLegend
                  xKey="name"
                  series={[{ key: 'count', label: 'Matters' }]}
                  data={Object.entries(matterStatuses).map(([status, { label }]) => ({
                    name: label,
                    count: figures.statuses[status] ?? 0,
                  }))}
                />
              </div>
            </>
          )
        }}
      </QueryView>
    </>
  )
}
