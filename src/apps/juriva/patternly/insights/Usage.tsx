/*
 * Shows how many documents were made and delivered in a chosen period, and saves the same figures
 * as CSV. The chosen range yields a first and a last day, which go into the insights query; its
 * result feeds both the export and, through QueryView, the cards, charts and table of Charts.
 * Charts holds no state of its own, so a change of period reaches it as new data.
 */
import { useQuery } from '@tanstack/react-query'
import {
  ChartNoAxesColumn,
  Download,
  FileStack,
  LayoutTemplate,
  ListChecks,
  Send,
} from 'lucide-react'
import { useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { Button } from '#core/ui/Button.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { KpiCard } from '#core/ui/KpiCard.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section, Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { addDays, localToday, utcToday } from '#lib/day.ts'
import { deliveryTargets } from '../documents/deliveryTargets.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { type Insights, insights, insightsCsv } from './insights.ts'

/**
 * The values are strings because they double as the control's value and as part of the export's
 * file name; Number(range) turns them into days.
 */
const ranges = [
  { value: '7', label: '7 days' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]

/**
 * Each key must be the name of a figure in kpis. A name that is missing there shows as 0 instead
 * of failing. The order here is the order of the cards.
 */
const cards = [
  { key: 'documents', label: 'Documents', icon: FileStack },
  { key: 'delivered', label: 'Delivered', icon: Send },
  { key: 'templates_used', label: 'Templates used', icon: LayoutTemplate },
  { key: 'from_lists', label: 'From lists', icon: ListChecks },
]

/** How often templates became documents. */
export function Usage() {
  const { workspaceId, workspaceName } = usePatternly()
  const [range, setRange] = useState('30')
  const to = localToday()
  // Today counts as one of the days, hence the 1. With a range of 7 the offset is 1 - 7 = -6, so a
  // period ending on the 10th starts on the 4th: seven days with both ends.
  const from = addDays(to, 1 - Number(range))
  // Both days are part of the query's key, so each period is cached on its own and going back to
  // an earlier choice can reuse its result.
  const query = useQuery(insights(workspaceId, from, to))
  // Before any figures have arrived the empty object stands in, and the file then holds its three
  // heading lines and no blocks.
  const save = () =>
    saveTextFile(
      `patternly-insights-${range}-${utcToday()}.csv`,
      insightsCsv(query.data ?? {}, { workspace: workspaceName, from, to }),
    )
  // The period counts as empty when both documents and delivered are zero or missing. A delivery
  // alone is enough to show the charts, since a document may be delivered in a period without
  // being made in it.
  return (
    <>
      <Toolbar>
        <SegmentedControl label="Period" options={ranges} value={range} onValueChange={setRange} />
        <Button variant="outline" size="sm" className="ml-auto" onClick={save}>
          <Download aria-hidden /> Export CSV
        </Button>
      </Toolbar>
      <QueryView
        query={query}
        failure="The documents could not be counted."
        isEmpty={({ kpis }) => !kpis.documents && !kpis.delivered}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="No documents in this time"
            description="What is made of your templates is counted here."
          />
        }
      >
        {(found) => <Charts found={found} />}
      </QueryView>
    </>
  )
}

type UsedTemplate = Insights['templates'][number]

/**
 * Gets figures that have already been read, so its lists are there even when empty. The targets
 * chart disappears without entries, while the table shows a hint instead.
 */
function Charts({ found }: { found: Insights }) {
  const { figure, shortDay, shortMoment } = useNotation()
  // Cells format for the eye and sort works on the raw values. Sorted as formatted text, “1,000”
  // would come before “200”.
  const columns: Column<UsedTemplate>[] = [
    {
      id: 'title',
      header: 'Template',
      cell: ({ template_title }) => template_title,
      sort: ({ template_title }) => template_title,
    },
    {
      id: 'uses',
      header: 'Documents',
      align: 'right',
      width: 110,
      cell: ({ uses }) => figure(uses),
      sort: ({ uses }) => uses,
    },
    {
      id: 'delivered',
      header: 'Delivered',
      align: 'right',
      width: 100,
      cell: ({ delivered }) => figure(delivered),
      sort: ({ delivered }) => delivered,
    },
    {
      id: 'last',
      header: 'Last used',
      width: 150,
      cell: ({ last_used_at }) => shortMoment(last_used_at),
      // Sorted by the stored stamp, not by the shown text, whose order need not be that of time.
      sort: ({ last_used_at }) => last_used_at,
    },
  ]
  // For the day chart, each day is replaced by its short label while the counts keep their names,
  // which the series keys refer to. Table rows fall back to the title as their id with || and not
  // ??, because a missing template id arrives as an empty string. A target without an entry in
  // deliveryTargets is shown by its raw name.
  return (
    <>
      <div className="grid grid-cols-2 gap-4 @3xl/view:grid-cols-4">
        {cards.map(({ key, ...card }) => (
          <KpiCard key={key} {...card} value={found.kpis[key] ?? 0} exact />
        ))}
      </div>
      <ChartCard
        title="Documents by day"
        kind="bar"
        data={found.days.map(({ day, ...counts }) => ({ ...counts, day: shortDay(day) }))}
        xKey="day"
        series={[
          { key: 'generated', label: 'Generated' },
          { key: 'delivered', label: 'Delivered' },
        ]}
        numberFormat={figure}
      />
      <Section title="Most used">
        <DataTable
          label="Most used templates"
          columns={columns}
          rows={found.templates}
          rowId={({ template_id, template_title }) => template_id || template_title}
          defaultSort={{ column: 'uses', direction: 'desc' }}
          empty={
            <EmptyHint
              icon={LayoutTemplate}
              title="No templates"
              hint="None was used in this time."
            />
          }
        />
      </Section>
      {found.targets.length > 0 && (
        <ChartCard
          title="How documents were delivered"
          kind="bar"
          data={found.targets.map(({ target, count }) => ({
            name: deliveryTargets[target]?.label ?? target,
            count,
          }))}
          xKey="name"
          series={[{ key: 'count', label: 'Documents' }]}
          numberFormat={figure}
          hideLegend
        />
      )}
    </>
  )
}
