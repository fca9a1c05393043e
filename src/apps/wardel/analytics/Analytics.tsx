/*
 * Draws the analytics screen from two live reads and three fixed samples. The chosen number of
 * days drives the audit log chart alone; the page titles are read once for all periods, and the
 * samples never change. Each of the two reads shows its own failure, so one can fail while the
 * other is still displayed.
 */
import { useQuery } from '@tanstack/react-query'
import { FileText } from 'lucide-react'
import { useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Page, Section, Toolbar } from '#core/ui/Page.tsx'
import { LoadFailure, QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { dayLabel, topPaths } from './pagePaths.ts'

/**
 * The days are part of the key, so each period is cached separately. The browser's time zone is
 * sent along, because where a day begins and ends depends on it.
 */
const activityOf = (days: number) =>
  tableQuery({
    key: ['wardel-activity', days],
    tables: ['admin_audit_log'],
    read: () =>
      callDatabase('wardel_activity', {
        p_days: days,
        p_zone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      }),
  })

/** Titles say much, so they come from the reader's own workspaces alone. */
const ownPages = tableQuery({
  key: ['wardel-page-titles'],
  tables: ['pages'],
  // Deleted pages are filtered out before the limit applies, so they don't use up any of the 200
  // places. The section's description names the same number and has to change with it.
  read: async () =>
    dataOf(
      await supabase
        .from('pages')
        .select('title')
        .is('deleted_at', null)
        .order('updated_at', { ascending: false })
        .limit(200),
    ) ?? [],
})

const sessions = [
  ['Scrivana', 342],
  ['Gridmere', 287],
  ['Deckora', 156],
  ['Daymark', 134],
  ['Sharewick', 89],
] as const
/**
 * These shares add up to 100, and their bars are drawn against 100 rather than against the
 * largest, so Desktop fills 68% of its track.
 */
const devices = [
  ['Desktop', 68],
  ['Mobile', 24],
  ['Tablet', 8],
] as const
const hours = [
  ['6am', 8],
  ['8am', 32],
  ['10am', 58],
  ['12pm', 45],
  ['2pm', 62],
  ['4pm', 51],
  ['6pm', 34],
  ['8pm', 19],
  ['10pm', 11],
] as const
/**
 * Opacity by position, one for each of the five session rows. A sixth row would find no entry and
 * be drawn at full strength.
 */
const shades = [1, 0.8, 0.6, 0.4, 0.25]

/**
 * The control works with text, so the days are kept as strings here and turned back into a number
 * for the query.
 */
const ranges = [7, 30, 90].map((days) => ({ value: String(days), label: `${days} days` }))

/** How busy the suite is by day, and which titles its pages share. */
export default function Analytics() {
  const [range, setRange] = useState('30')
  const days = Number(range)
  const activity = useQuery(activityOf(days))
  const pages = useQuery(ownPages)
  // The failure replaces the chart only when there is nothing to show; if a later refetch fails,
  // the data already loaded stays on screen. Before the first answer the chart gets an empty list.
  // Day labels are made with the length of the period as well as the day.
  return (
    <Page>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
      </Toolbar>
      {activity.error && !activity.data ? (
        <LoadFailure error={activity.error} onRetry={activity.refetch} />
      ) : (
        <ChartCard
          className="shrink-0"
          title="Administrators’ changes"
          description="Entries of the audit log, and how many people made them"
          kind="area"
          data={(activity.data ?? []).map(({ day, events, people }) => ({
            day: dayLabel(day, days),
            events,
            people,
          }))}
          xKey="day"
          series={[
            { key: 'events', label: 'Events' },
            { key: 'people', label: 'People' },
          ]}
        />
      )}
      <div className="grid grid-cols-1 items-start gap-5 @2xl/view:grid-cols-2">
        <Section title="Page titles" description="Of the latest 200 pages in your own workspaces">
          <QueryView
            query={pages}
            failure="The pages could not be loaded."
            empty={<EmptyHint icon={FileText} title="No pages yet" hint="Titles appear here." />}
          >
            {(list) => (
              <Card className="divide-y p-0">
                {topPaths(list).map(({ path, views }) => (
                  <div key={path} className="flex justify-between gap-3 px-4 py-2">
                    <span className="truncate font-mono text-xs">{path}</span>
                    <span className="tabular-nums">{views}</span>
                  </div>
                ))}
              </Card>
            )}
          </QueryView>
        </Section>
        <Sample title="Sessions by app" rows={sessions} most={342} fades />
        <Sample title="Devices" rows={devices} most={100} unit="%" />
        <Sample title="Active users by hour" rows={hours} most={62} />
      </div>
    </Page>
  )
}

interface SampleProps {
  title: string
  /**
   * The name serves as the React key of its row, so it must not occur twice in one sample.
   */
  rows: readonly (readonly [name: string, value: number])[]
  /**
   * The value that fills the whole bar. It is passed by hand and should be no smaller than the
   * largest row: with 342, a row of 287 is drawn at about 0.84 of the width.
   */
  most: number
  unit?: string
  /**
   * Dims the bars from the first row down, using the shades by position; the third row is drawn at
   * 0.6. Without it no opacity is set.
   */
  fades?: boolean
}

/** Visits are not recorded, so these show what such figures would look like. */
const Sample = ({ title, rows, most, unit = '', fades }: SampleProps) => (
  <Section
    title={
      <span className="flex items-center gap-2">
        {title} <Badge tone="outline">Sample</Badge>
      </span>
    }
    description="Visits are not recorded. These figures are made up."
  >
    <Card className="flex flex-col gap-2.5">
      {rows.map(([name, value], i) => (
        <div key={name} className="grid grid-cols-[6rem_1fr_3rem] items-center gap-3">
          <span className="truncate">{name}</span>
          <span style={{ opacity: fades ? shades[i] : undefined }}>
            <Bar fraction={value / most} className="h-1.5" />
          </span>
          <span className="text-right text-muted-foreground tabular-nums">
            {value}
            {unit}
          </span>
        </div>
      ))}
    </Card>
  </Section>
)
