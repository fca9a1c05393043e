/*
 * Shows what visitors did in a chosen period, as totals, charts and a table of sections.
 * `Analytics` holds the period and turns it into a number of days for `useFigures`, while
 * `QueryView` gets what to show during loading, on failure and when there were no views. `Charts`
 * draws everything from the one `figures` object it is given, so its totals, charts and table
 * speak of the same period. It keeps no state and asks for nothing itself.
 */
import { ChartNoAxesColumn } from 'lucide-react'
import { useState } from 'react'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { FigureTotals } from '../parts/FigureTotals.tsx'
import { pageLabel, pages } from '../parts/pages.ts'
import { readingTime } from '../parts/readingTime.ts'
import { type Figures, useFigures } from '../records/figures.ts'

/**
 * The values are strings for the control and become numbers only where the figures are asked for.
 */
const ranges = [
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
]

/** Who came, from where, and what they read. */
export default function Analytics() {
  // Has to be one of the values in `ranges`, or no segment would match it. `'30'` becomes 30 days.
  const [range, setRange] = useState('30')
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
      </Toolbar>
      <QueryView
        query={useFigures(Number(range))}
        failure="The visits could not be counted."
        loading={
          <>
            <LoadingFigures count={4} />
            <Skeleton className="h-72 shrink-0" />
          </>
        }
        isEmpty={({ totalViews }) => totalViews === 0}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="No visits in this time"
            description="Once somebody opens one of your links, you see here what they read."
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
 * Taken from the figures themselves, so the columns follow when the shape of a section there
 * changes.
 */
type ReadSection = Figures['sections'][number]

function Charts({ figures }: { figures: Figures }) {
  const { figure, shortDay } = useNotation()
  // A row of `viewsByDay` holds a date and one count for each page. The chart below swaps the date
  // for a short day and leaves the counts under their keys, which have to equal the keys in
  // `pages`, since the series are made from those. `downloadsByDoc` may be empty, and then its
  // chart is left out.
  const { viewsByDay, referrerBreakdown, downloadsByDoc, sections } = figures
  // The table's `defaultSort` names the column `seconds` by its id, so the two have to change
  // together. The page column gives no `sort`, unlike the other three.
  const columns: Column<ReadSection>[] = [
    { id: 'title', header: 'Section', cell: ({ title }) => title, sort: ({ title }) => title },
    { id: 'page', header: 'Page', width: 140, cell: ({ page }) => pageLabel(page) },
    {
      id: 'readers',
      header: 'Visits',
      align: 'right',
      width: 90,
      cell: ({ readers }) => figure(readers),
      // Sorts by the bare number rather than the formatted cell: as text, 10 would come before 9.
      sort: ({ readers }) => readers,
    },
    {
      id: 'seconds',
      header: 'Read for',
      align: 'right',
      width: 110,
      cell: ({ seconds }) => readingTime(seconds),
      // The cell shows a formatted duration, while the order comes from the seconds behind it.
      sort: ({ seconds }) => seconds,
    },
  ]
  return (
    <>
      <FigureTotals figures={figures} />
      <ChartCard
        title="Visits by day"
        kind="stacked"
        data={viewsByDay.map(({ date, ...counts }) => ({ ...counts, day: shortDay(date) }))}
        xKey="day"
        series={pages.map(({ key, label }) => ({ key, label }))}
        numberFormat={figure}
        className="shrink-0"
      />
      <Section title="What is read for longest">
        <DataTable
          label="Sections by reading time"
          columns={columns}
          rows={sections}
          rowId={({ id }) => id}
          defaultSort={{ column: 'seconds', direction: 'desc' }}
          empty={
            <EmptyHint
              icon={ChartNoAxesColumn}
              title="No reading time yet"
              hint="It is told while somebody reads."
            />
          }
        />
      </Section>
      <div className="grid shrink-0 gap-4 @3xl/view:grid-cols-2">
        <ChartCard
          title="Where visitors come from"
          kind="bar"
          data={referrerBreakdown}
          xKey="name"
          series={[{ key: 'value', label: 'Visits' }]}
          numberFormat={figure}
          hideLegend
        />
        {downloadsByDoc.length > 0 && (
          <ChartCard
            title="Saved as PDF"
            kind="bar"
            data={downloadsByDoc}
            xKey="name"
            series={[{ key: 'downloads', label: 'Times saved' }]}
            numberFormat={figure}
            hideLegend
          />
        )}
      </div>
    </>
  )
}
