/*
 * Lists the assessments of a workspace, or hands over to the detail page when the frame names one.
 * Search and status filter narrow the loaded rows in the browser, and the chart below the table
 * adds up the score bands of just those rows. Figures come from a second query and are joined to
 * the rows by assessment id, so the table can be drawn before they arrive. The status looks and
 * the row commands are exported because the detail page shows the same ones; the two modules
 * import each other, which works as neither uses the other's exports until it renders.
 */
import {
  Archive,
  ArchiveRestore,
  ClipboardList,
  Copy,
  Lock,
  Plus,
  SearchX,
  Trash2,
} from 'lucide-react'
import { useMemo } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { ChartCard } from '#core/ui/ChartCard.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { scoreBands } from '#lib/assessments/results.ts'
import { matchesSearch } from '#lib/text.ts'
import { FilterChips } from '../parts/FilterChips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type Assessment, assessments, useExamoraAssessments } from '../records/assessments.ts'
import { useAssessmentFigures } from '../records/figures.ts'
import { AssessmentDetail } from './AssessmentDetail.tsx'

/**
 * The one place that names the statuses. The filter chips are built from it in this order, and
 * both the table and the detail page look a status up here without a fallback, so a new status
 * needs an entry before any record carries it.
 */
export const assessmentStatuses: Record<string, { label: string; tone: Tone }> = {
  draft: { label: 'Draft', tone: 'neutral' },
  active: { label: 'Active', tone: 'success' },
  closed: { label: 'Closed', tone: 'destructive' },
  archived: { label: 'Archived', tone: 'outline' },
}

/**
 * `open` is no status of a record but stands for everything that is not archived, so drafts and
 * closed assessments are among the open ones. The other values are compared with the status as
 * they are.
 */
const filters = [
  { value: 'open', label: 'Open' },
  ...Object.entries(assessmentStatuses).map(([value, { label }]) => ({ value, label })),
]

/**
 * The key makes React mount the detail page anew for another id. Without it, local state such as
 * an open invite dialog would be carried over from one assessment to the next.
 */
export default function Assessments() {
  const { detail } = useFrame()
  return detail ? <AssessmentDetail key={detail} id={detail} /> : <AssessmentList />
}

/** What people are invited to, and how they did. */
function AssessmentList() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { date, figure } = useNotation()
  const { assessments: rows, query } = useExamoraAssessments(workspaceId)
  const figures = useAssessmentFigures(workspaceId).data
  const [search, setSearch] = useListState('search', '')
  const [status, setStatus] = useListState('status', 'open')
  const add: Command = {
    id: 'assessment.add',
    label: 'New assessment',
    icon: Plus,
    shortcut: 'n',
    run: () => open('assessment-builder'),
  }
  // Saves searching the figures for every cell and every comparison. Without figures the map is
  // empty instead of undefined, so a lookup simply finds nothing and the cells use their
  // fallbacks.
  const known = useMemo(
    () => new Map(figures?.map((each) => [each.assessment_id, each])),
    [figures],
  )
  // Stays undefined as long as the query has no data, which differs from an empty array, where the
  // filter let nothing through. The unfiltered `rows` decide further down which empty state is
  // shown: nothing found, or nothing there yet.
  const shown = useMemo(
    () =>
      query.data?.filter(
        (row) =>
          (status === 'open' ? row.status !== 'archived' : row.status === status) &&
          matchesSearch(search, [row.title, row.description]),
      ),
    [query.data, status, search],
  )
  const columns = useMemo(
    (): Column<Assessment>[] => [
      {
        id: 'title',
        header: 'Assessment',
        minWidth: 220,
        sort: ({ title }) => title,
        cell: ({ title }) => <span className="truncate font-medium">{title}</span>,
      },
      {
        id: 'status',
        header: 'Status',
        width: 110,
        sort: (row) => row.status,
        cell: (row) => {
          const { label, tone } = assessmentStatuses[row.status]!
          return <StatusBadge tone={tone}>{label}</StatusBadge>
        },
      },
      {
        id: 'invited',
        header: 'Invited',
        width: 90,
        align: 'right',
        sort: ({ id }) => known.get(id)?.invited ?? 0,
        cell: ({ id }) => figure(known.get(id)?.invited ?? 0),
      },
      {
        id: 'completed',
        header: 'Completed',
        width: 105,
        align: 'right',
        sort: ({ id }) => known.get(id)?.completed ?? 0,
        cell: ({ id }) => figure(known.get(id)?.completed ?? 0),
      },
      {
        id: 'average',
        header: 'Average',
        width: 95,
        align: 'right',
        // Null instead of 0, unlike the two counts before: an assessment without results has no
        // average and should not be sorted as if everybody had reached nothing.
        sort: ({ id }) => known.get(id)?.average ?? null,
        cell: ({ id }) => {
          // Only null and undefined become a dash. An average of 0 is a result and shows as a
          // percentage.
          const average = known.get(id)?.average
          return average == null ? '—' : `${figure(average, 1)}%`
        },
      },
      {
        id: 'created',
        header: 'Created',
        width: 115,
        spare: 1,
        sort: ({ created_at }) => created_at,
        cell: ({ created_at }) => date(created_at),
      },
    ],
    [known, figure, date],
  )
  // Follows the filter and the search, as it adds up the shown rows only: with 3 people in the
  // first band of one assessment and 2 in that of another, the first bar is 5. The bands are
  // matched by position, so `bands` in the figures must keep the order of `scoreBands`. If all
  // sums are 0 the chart is left out.
  const bands = scoreBands.map(({ label }, i) => ({
    band: label,
    people: shown?.reduce((total, { id }) => total + (known.get(id)?.bands[i] ?? 0), 0) ?? 0,
  }))
  return (
    <>
      <Toolbar>
        <SearchField label="Search assessments" value={search} onValueChange={setSearch} />
        <FilterChips label="Status" options={filters} value={status} onValueChange={setStatus} />
        <CommandButton command={add} variant="default" className="ml-auto" />
      </Toolbar>
      <DataTable
        label="Assessments"
        columns={columns}
        rows={shown}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => open(`assessments/${id}`)}
        rowCommands={assessmentCommands}
        empty={
          rows.length > 0 ? (
            <EmptyState icon={SearchX} title="No assessments found" />
          ) : (
            <EmptyState
              icon={ClipboardList}
              title="No assessments yet"
              description="Put one together from your tests, and invite people to it."
              command={add}
              secondaryAction={{ label: 'See templates', onClick: () => open('templates') }}
            />
          )
        }
      />
      {bands.some(({ people }) => people > 0) && (
        <ChartCard
          title="Scores"
          description="People by what they reached"
          kind="bar"
          data={bands}
          xKey="band"
          series={[{ key: 'people', label: 'People' }]}
          hideLegend
          className="shrink-0"
        />
      )}
    </>
  )
}

/**
 * Built from the record as it is at the time of the call, so labels and targets fit its present
 * status. The id of the assessment is part of every command id, which keeps the commands of
 * different rows apart.
 */
export function assessmentCommands(assessment: Assessment): Command[] {
  const { id, title, status } = assessment
  // Returns a function and changes nothing yet. The update runs when the command does, not when
  // the list of commands is built.
  const move = (to: string) => () => assessments.update({ id, status: to })
  // Closing goes back and forth between `active` and `closed` and is not available for drafts and
  // archived ones. Archiving works from any other status, but the earlier status is not kept:
  // restoring leads to `closed`, and `Open again` is a second step.
  return [
    {
      id: `assessment.close.${id}`,
      label: status === 'closed' ? 'Open again' : 'Close',
      icon: Lock,
      available: status === 'active' || status === 'closed',
      run: move(status === 'closed' ? 'active' : 'closed'),
    },
    {
      id: `assessment.copy.${id}`,
      label: 'Duplicate',
      icon: Copy,
      // Copies the settings only. Neither the status nor the practice code is handed on, so the
      // copy does not take them from its source. The cut at 300 characters comes after the suffix
      // of 7 is added: titles of up to 293 characters keep all of it, while longer ones lose some
      // or all of it.
      run: () =>
        assessments.add({
          workspace_id: assessment.workspace_id,
          title: `${title} (copy)`.slice(0, 300),
          description: assessment.description,
          tests: assessment.tests,
          time_limit: assessment.time_limit,
          passing_score: assessment.passing_score,
          welcome_message: assessment.welcome_message,
          completion_message: assessment.completion_message,
          anti_cheat_settings: assessment.anti_cheat_settings,
          branding: assessment.branding,
        }),
    },
    {
      id: `assessment.archive.${id}`,
      label: status === 'archived' ? 'Restore' : 'Archive',
      icon: status === 'archived' ? ArchiveRestore : Archive,
      run: move(status === 'archived' ? 'closed' : 'archived'),
    },
    {
      id: `assessment.remove.${id}`,
      label: 'Delete…',
      icon: Trash2,
      destructive: true,
      // The record is removed only after a yes; a no ends the command without any change.
      run: async () => {
        const isSure = await confirm({
          title: `Delete “${title}”?`,
          description: 'Its invitations end. Its tests stay in the library.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await assessments.remove(id)
      },
    },
  ]
}
