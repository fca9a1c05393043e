/*
 * Draws the figures of one workspace from a single query, whose result is handed down whole and
 * split among the parts of the page. Counts, rates and the order of lists come ready from the
 * database; the code here mainly formats, cuts and hides them. Parts without anything to show are
 * left out one by one, while a workspace without projects gets one empty state instead of the
 * whole page. A click on a project leads through the frame to its own view.
 */
import { useQuery } from '@tanstack/react-query'
import {
  BookOpenText,
  ChartNoAxesColumn,
  Database,
  FileText,
  FolderOpen,
  Rows3,
  WholeWord,
} from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Day } from '#lib/day.ts'
import { LanguagePair } from '../parts/LanguageName.tsx'
import { statusOptions } from '../parts/statuses.ts'
import { useVersalo } from '../parts/useVersalo.ts'
import { shareOf } from '../records/files.ts'
import { projectStatuses } from '../records/projects.ts'
import { type Analytics, analyticsOf } from './analytics.ts'

/** How a workspace's translations stand, and what was done lately. */
export default function VersaloAnalytics() {
  // The workspace may not be known at first; `analyticsOf` then keeps the query switched off until
  // it is.
  const { workspaceId } = useVersalo()
  return (
    <QueryView
      query={useQuery(analyticsOf(workspaceId))}
      failure="The figures could not be loaded."
      loading={<LoadingFigures count={6} />}
      isEmpty={({ overview }) => overview.totalProjects === 0}
      empty={
        <EmptyState
          icon={ChartNoAxesColumn}
          title="No data yet"
          description="Create a project and upload files to see analytics here."
          className="m-auto"
        />
      }
    >
      {(figures) => <Figures {...figures} />}
    </QueryView>
  )
}

/**
 * Gets the query's result spread into props, so its names must match the fields of `Analytics`. It
 * is drawn only if there is at least one project; files, segments and activity may still be
 * missing.
 */
function Figures({ overview, projectAnalytics, languagePairStats, dailyActivity }: Analytics) {
  const { figure, shortDay } = useNotation()
  // One count above zero on one day is enough: 0 confirmed, 0 translated and 1 added to the memory
  // make 1. Without any, the activity chart is left out.
  const isActive = dailyActivity.some(
    ({ confirmed, translated, tmAdded }) => confirmed + translated + tmAdded > 0,
  )
  // The chart takes the last 14 entries of `dailyActivity`, so the days must come oldest first.
  // The pie builds its field names from the status values: "draft" reads `overview.draftSegments`,
  // so a new status needs a count of that name in `Analytics`. Statuses with a count of 0 get no
  // slice. Of the language pairs the first 8 are shown in the order in which they arrive; nothing
  // is sorted here.
  return (
    <>
      <div className="grid shrink-0 grid-cols-2 gap-3 @2xl/view:grid-cols-3 @5xl/view:grid-cols-6">
        <Metric icon={FolderOpen} label="Projects" value={overview.totalProjects} />
        <Metric icon={FileText} label="Files" value={overview.totalFiles} />
        <Metric icon={Rows3} label="Segments" value={overview.totalSegments} />
        <Metric icon={WholeWord} label="Words" value={overview.totalWords} />
        <Metric icon={Database} label="TM Entries" value={overview.totalTMEntries} />
        <Metric icon={BookOpenText} label="Glossary" value={overview.totalGlossaryTerms} />
      </div>
      <Card className="flex shrink-0 flex-col gap-2">
        <div className="flex items-baseline gap-3">
          <p className="font-semibold text-2xl tabular-nums">{overview.completionRate}%</p>
          <h2 className="font-medium">Overall Completion</h2>
        </div>
        <Progress label="Confirmed or locked" value={overview.completionRate} />
        <p className="text-muted-foreground">
          {figure(overview.confirmedSegments)} confirmed + {figure(overview.lockedSegments)} locked
          of {figure(overview.totalSegments)} total segments
        </p>
      </Card>
      <div className="grid shrink-0 gap-4 @4xl/view:grid-cols-3">
        {isActive && (
          <ChartCard
            className="@4xl/view:col-span-2"
            title="Activity (14 days)"
            kind="area"
            data={dailyActivity
              .slice(-14)
              .map(({ date, ...counts }) => ({ ...counts, day: shortDay(date as Day) }))}
            xKey="day"
            series={[
              { key: 'confirmed', label: 'Confirmed', color: 'var(--success)' },
              { key: 'translated', label: 'Translated', color: 'var(--primary)' },
              { key: 'tmAdded', label: 'TM added', color: 'var(--chart-5)', isDashed: true },
            ]}
            numberFormat={figure}
          />
        )}
        {overview.totalSegments > 0 && (
          <ChartCard
            title="Segment Status"
            kind="pie"
            data={statusOptions
              .map(({ value, label, fill }) => ({
                name: label,
                value: overview[`${value}Segments`],
                fill,
              }))
              .filter(({ value }) => value > 0)}
            xKey="name"
            series={[{ key: 'value', label: 'Segments' }]}
            numberFormat={figure}
          />
        )}
      </div>
      {languagePairStats.length > 0 && (
        <Section title="Language Pairs">
          <ul className="grid gap-x-8 gap-y-2 @3xl/view:grid-cols-2">
            {languagePairStats
              .slice(0, 8)
              .map(({ source, target, segmentCount, confirmedCount }) => {
                // One value serves both the text and the width of the bar, so the two can't
                // differ: a share of 25 reads "25%" and fills a quarter.
                const share = shareOf(confirmedCount, segmentCount)
                return (
                  <li key={`${source} ${target}`} className="flex flex-col gap-1">
                    <p className="flex items-center justify-between gap-3">
                      <LanguagePair source={source} target={target} />
                      <span className="shrink-0 text-muted-foreground tabular-nums">
                        {figure(segmentCount)} segs, {share}%
                      </span>
                    </p>
                    <span className="h-1 overflow-hidden rounded-full bg-accent">
                      <span className="block h-full bg-success" style={{ width: `${share}%` }} />
                    </span>
                  </li>
                )
              })}
          </ul>
        </Section>
      )}
      <ProjectTable projects={projectAnalytics} />
    </>
  )
}

/**
 * The prop is renamed to `Icon` because JSX takes a lower-case tag for an HTML element, not for a
 * component.
 */
function Metric({ icon: Icon, label, value }: { icon: Icon; label: string; value: number }) {
  const { figure } = useNotation()
  return (
    <Card className="flex items-center gap-3 p-3">
      <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0">
        <p className="truncate text-muted-foreground text-xs">{label}</p>
        <p className="truncate font-semibold text-base tabular-nums">{figure(value)}</p>
      </div>
    </Card>
  )
}

/**
 * Taken from the element type of the list, so a field added to `Analytics` can be used in the
 * columns at once.
 */
type ProjectFigures = Analytics['projectAnalytics'][number]

/**
 * Lists the projects with the columns below. Where a cell shows formatted text, its `sort` hands
 * over the plain value instead.
 */
function ProjectTable({ projects }: { projects: ProjectFigures[] }) {
  const { open } = useFrame()
  const { figure } = useNotation()
  const columns: Column<ProjectFigures>[] = [
    { id: 'name', header: 'Project', cell: ({ name }) => name, sort: ({ name }) => name },
    {
      id: 'status',
      header: 'Status',
      width: 130,
      // The status arrives as a plain string. One that `projectStatuses` doesn't know leaves the
      // badge without tone and label instead of breaking the table.
      cell: ({ status }) => (
        <StatusBadge tone={projectStatuses[status]?.tone}>
          {projectStatuses[status]?.label}
        </StatusBadge>
      ),
      // Sorts by the stored status, not by the label on the badge, so the order can differ from
      // the alphabet of what is seen.
      sort: ({ status }) => status,
    },
    {
      id: 'segments',
      header: 'Segments',
      width: 100,
      align: 'right',
      cell: ({ totalSegments }) => figure(totalSegments),
      // The bare number is needed here: compared as text, "1000" would come before "200".
      sort: ({ totalSegments }) => totalSegments,
    },
    {
      id: 'words',
      header: 'Words',
      width: 100,
      align: 'right',
      cell: ({ totalWords }) => figure(totalWords),
      sort: ({ totalWords }) => totalWords,
    },
    {
      id: 'progress',
      header: 'Progress',
      width: 90,
      align: 'right',
      // The rate is already in percent, so 42 reads "42%" and must not be multiplied by 100.
      cell: ({ completionRate }) => `${completionRate}%`,
      sort: ({ completionRate }) => completionRate,
    },
  ]
  // No text for an empty table is given, since `VersaloAnalytics` shows its own empty state when
  // there are no projects. A row opens by its project's id, in the path `projects/` and the id.
  return (
    <Section title="Projects Overview">
      <DataTable
        label="Projects"
        columns={columns}
        rows={projects}
        rowId={({ id }) => id}
        onOpen={({ id }) => open(`projects/${id}`)}
        empty={null}
      />
    </Section>
  )
}
