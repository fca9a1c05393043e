/*
 * Lists the results of a workspace with figures on top, and shows a single result instead when the
 * frame names one. Search text, assessment and sort order are local state and are gathered into
 * one wish, which feeds both the paged table and the export, so a file follows the same filters as
 * the screen. The figures are read separately. Commands on a row or a selection write through the
 * records module, and comparing opens a dialog over the list.
 */
import {
  CircleCheck,
  ClipboardCheck,
  Copy,
  Download,
  GitCompare,
  TriangleAlert,
} from 'lucide-react'
import { useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { copyText } from '#core/ui/copyText.ts'
import { type Column, DataTable, type Sort } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow, LoadingFigures } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { gradeForPercentage, resultReport } from '#lib/assessments/results.ts'
import { NoData } from '../parts/chips.tsx'
import { useExamoraExport } from '../parts/exports.ts'
import { useExamora } from '../parts/useExamora.ts'
import { useExamoraAssessments } from '../records/assessments.ts'
import { useCounts, useSpread } from '../records/figures.ts'
import {
  type AssessmentResult,
  markAllReviewed,
  markReviewed,
  results,
  useAnswersBeside,
} from '../records/results.ts'
import { ResultComparison } from './ResultComparison.tsx'
import { ResultDetail } from './ResultDetail.tsx'

/**
 * The detail part of the frame decides between list and single result. Its key mounts the detail
 * view anew for another id. Opening a result unmounts the list, so its search, filter and
 * selection for comparing start afresh on return.
 */
export default function ResultsDashboard() {
  const { detail } = useFrame()
  return detail ? <ResultDetail key={detail} id={detail} /> : <ResultList />
}

/** Every result that is complete. One whose written answers wait isn't here yet. */
function ResultList() {
  const { workspaceId } = useExamora()
  const { open } = useFrame()
  const { date, figure } = useNotation()
  const { exportResults } = useExamoraExport()
  const { assessments } = useExamoraAssessments(workspaceId)
  // These counts take no assessment, so "To review" covers the whole workspace even while the
  // other figures are narrowed to one. Until they arrive it shows 0.
  const counts = useCounts(workspaceId).data
  const [search, setSearch] = useState('')
  const [assessment, setAssessment] = useState('')
  // Undefined until the table reports a sort. It goes into the wish, so the order is part of what
  // is asked for, and of the export.
  const [sort, setSort] = useState<Sort>()
  // Keeps the picked results themselves, so the dialog has what it needs without another read.
  // Undefined means that the dialog is closed.
  const [compared, setCompared] = useState<readonly AssessmentResult[]>()
  // The empty string stands for all assessments in the select, and is turned into undefined here
  // to ask for no restriction. The search text has no effect on these figures.
  const spread = useSpread(workspaceId, assessment || undefined).data
  // The field shows each keystroke at once, while the query gets the settled text. Since
  // useSettled is a hook, this object has to be built on every render and not inside a condition
  // or callback. An empty choice of assessment gives an empty filter, not a search for an empty
  // id.
  const wish = {
    search: {
      text: useSettled(search),
      columns: ['candidate_name', 'candidate_email', 'assessment_title'],
    },
    only: assessment ? { assessment_id: assessment } : {},
    sort,
  }
  // readOn doubles as a flag: "Show more" appears when it is set and there are rows.
  const { rows, query, readOn } = results.usePages(workspaceId, wish)
  // Looked up by invitation id in the verdict column, for the rows read so far.
  const beside = useAnswersBeside(rows)
  // The columns keep their identity until one of the dependencies changes. beside has to be among
  // them, or the warning signs would stay as they were when the columns were first built.
  const columns = useMemo(
    (): Column<AssessmentResult>[] => [
      {
        id: 'candidate_name',
        header: 'Candidate',
        minWidth: 180,
        sort: (row) => row.candidate_name,
        cell: (row) => <span className="truncate font-medium">{row.candidate_name}</span>,
      },
      {
        id: 'assessment_title',
        header: 'Assessment',
        minWidth: 160,
        cell: (row) => row.assessment_title,
      },
      {
        id: 'percentage',
        header: 'Score',
        width: 120,
        align: 'right',
        sort: (row) => row.percentage,
        // Null has to leave before the grade is worked out, since a grade needs a number. The
        // score keeps its own text colour and just the letter takes that of the grade.
        cell: ({ percentage }) => {
          if (percentage === null) return <NoData />
          const { letter, color } = gradeForPercentage(percentage)
          return (
            <span className="tabular-nums">
              {figure(percentage, 1)}%{' '}
              <span className="font-medium" style={{ color }}>
                {letter}
              </span>
            </span>
          )
        },
      },
      {
        id: 'passed',
        header: 'Verdict',
        width: 120,
        // The warning doesn't depend on the verdict: a result can have passed and still have
        // answers that wait for a decision. A verdict of null shows a dash, not "Failed".
        cell: ({ passed, invitation_id }) => (
          <span className="flex items-center gap-2">
            {passed === null ? (
              '—'
            ) : (
              <Badge tone={passed ? 'success' : 'destructive'}>
                {passed ? 'Passed' : 'Failed'}
              </Badge>
            )}
            {beside.has(invitation_id) && (
              <Tooltip content="Some answers came too late, or from a forgotten window. Open the result to decide whether they count.">
                <span role="img" aria-label="Answers wait for a decision">
                  <TriangleAlert aria-hidden className="size-4 text-warning" />
                </span>
              </Tooltip>
            )}
          </span>
        ),
      },
      {
        id: 'reviewed',
        header: 'Reviewed',
        width: 95,
        cell: ({ reviewed_by }) =>
          reviewed_by && <CircleCheck aria-label="Reviewed" className="size-4 text-success" />,
      },
      {
        id: 'completed_at',
        header: 'Completed',
        width: 115,
        spare: 1,
        sort: (row) => row.completed_at,
        cell: (row) => date(row.completed_at),
      },
    ],
    [date, figure, beside],
  )
  // The row id is part of each command id, so that the commands of different rows don't share one.
  const commandsOf = (row: AssessmentResult): Command[] => [
    {
      id: `result.review.${row.id}`,
      label: row.reviewed_by ? 'Not reviewed yet' : 'Mark as reviewed',
      icon: CircleCheck,
      // Flips the mark: a reviewed row is set back, another one is marked. The command for a
      // selection further down has no such switch.
      run: () => markReviewed(row.id, !row.reviewed_by),
    },
    {
      id: `result.copy.${row.id}`,
      label: 'Copy report',
      icon: Copy,
      run: () => copyText(resultReport(row), 'Report copied to clipboard'),
    },
  ]
  // Takes the format first and returns the handler, so save('csv') in the menu starts nothing by
  // itself. At the click the results are read anew by the wish, instead of taking the rows on
  // screen, which may be just the first pages.
  const save = (format: 'csv' | 'xlsx') => async () =>
    exportResults(await results.readWished(workspaceId, wish), format)
  // The pass rate is worked out from the counts: 7 passed of 9 is 77.8, shown as 78%. A count of 0
  // shows "No data", as dividing by it would give NaN.
  return (
    <>
      {spread ? (
        <FigureRow>
          <Figure label="Results" value={figure(spread.count)} />
          <Figure
            label="Average"
            value={spread.average === null ? 'No data' : `${figure(spread.average, 1)}%`}
          />
          <Figure
            label="Passed"
            value={
              spread.count ? `${Math.round((100 * spread.passed) / spread.count)}%` : 'No data'
            }
          />
          <Figure
            label="To review"
            value={figure(counts?.to_review ?? 0)}
            detail={counts?.to_grade ? `${figure(counts.to_grade)} answers wait to be graded` : ''}
          />
        </FigureRow>
      ) : (
        <LoadingFigures count={4} />
      )}
      <Toolbar>
        <SearchField label="Search results" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Assessment"
          className="w-56"
          value={assessment}
          onValueChange={setAssessment}
          options={[
            { value: '', label: 'All assessments' },
            ...assessments.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
        <CommandMenu
          label="Export"
          className="ml-auto"
          commands={[
            { id: 'result.csv', label: 'Export as CSV', icon: Download, run: save('csv') },
            { id: 'result.xlsx', label: 'Export as XLSX', icon: Download, run: save('xlsx') },
          ]}
        />
      </Toolbar>
      <DataTable
        label="Results"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        onSort={setSort}
        fill
        onOpen={({ id }) => open(`results/${id}`)}
        rowCommands={commandsOf}
        selectionCommands={(picked) => [
          {
            id: 'result.compare',
            label: 'Compare',
            icon: GitCompare,
            available: picked.length > 1 && picked.length < 4,
            // Available for two or three picked results. Each of them gets a column in the dialog,
            // in the order in which they are handed over.
            run: () => setCompared(picked),
          },
          {
            id: 'result.reviewed',
            label: 'Mark as reviewed',
            icon: CircleCheck,
            run: () => markAllReviewed(picked),
          },
        ]}
        empty={
          <EmptyState
            icon={ClipboardCheck}
            title={search || assessment ? 'No results found' : 'No results yet'}
            description="A result stands here once every answer of a test has its points."
          />
        }
      />
      {readOn && rows.length > 0 && (
        <CommandButton
          className="self-center"
          variant="outline"
          command={{ id: 'result.more', label: 'Show more', run: readOn }}
        />
      )}
      {compared && <ResultComparison results={compared} onClose={() => setCompared(undefined)} />}
    </>
  )
}
