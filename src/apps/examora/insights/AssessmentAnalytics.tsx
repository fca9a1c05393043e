/*
 * Shows a table of questions with how often each was asked, left out and answered well, for one
 * assessment or, with none chosen, without that limit. The selected id feeds the query, the query
 * feeds the table, and the column definitions work out the percentages from each row's raw counts
 * and fractions. Nothing is written back.
 */
import { LineChart } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { type QuestionType, questionTypes } from '#lib/assessments/vocabulary.ts'
import { NoData } from '../parts/chips.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { AssessmentSelect } from '../portal/AssessmentSelect.tsx'
import { useQuestionFigures } from './useQuestionFigures.ts'

/**
 * Taken from what the hook returns, so the columns follow its row shape without a second
 * declaration.
 */
type Figures = NonNullable<ReturnType<typeof useQuestionFigures>['data']>[number]

/** Each question by how people did in it: which are too easy, too hard, or have a wrong key. */
export default function AssessmentAnalytics() {
  const { workspaceId } = useExamora()
  const { figure } = useNotation()
  const [assessment, setAssessment] = useState('')
  // The select holds an empty string while nothing is chosen; it becomes undefined here, so the
  // hook gets no assessment id rather than an empty one.
  const query = useQuestionFigures(workspaceId, assessment || undefined)
  // The cells close over figure, so the columns are built again only when the notation changes,
  // not on each render.
  const columns = useMemo(
    (): Column<Figures>[] => [
      {
        id: 'text',
        header: 'Question',
        minWidth: 260,
        cell: ({ text }) => <span className="truncate font-medium">{text}</span>,
      },
      {
        id: 'type',
        header: 'Type',
        width: 80,
        sort: ({ type }) => type,
        // A type that the vocabulary does not list shows its raw value instead of an empty cell.
        cell: ({ type }) => questionTypes[type as QuestionType]?.label ?? type,
      },
      {
        id: 'asked',
        header: 'Asked',
        width: 85,
        align: 'right',
        sort: ({ asked }) => asked,
        cell: ({ asked }) => figure(asked),
      },
      {
        id: 'skipped',
        header: 'Left out',
        width: 90,
        align: 'right',
        // Sorts by the share left out, not the count: 5 of 10 (0.5) ranks above 10 of 100 (0.1),
        // in line with the percentage shown.
        sort: ({ asked, answered }) => (asked - answered) / asked,
        cell: ({ asked, answered }) => `${Math.round((100 * (asked - answered)) / asked)}%`,
      },
      {
        id: 'share',
        header: 'Points reached',
        width: 160,
        sort: ({ share }) => share,
        // Null means that there is no share to show and differs from 0, which draws an empty bar
        // and 0%. A share of 0.456 reads 46%.
        cell: ({ share }) =>
          share === null ? (
            <NoData />
          ) : (
            <span className="flex items-center gap-2">
              <Bar fraction={share} className="w-20" />
              {Math.round(share * 100)}%
            </span>
          ),
      },
      {
        id: 'discrimination',
        header: 'Tells apart',
        width: 110,
        align: 'right',
        sort: ({ discrimination }) => discrimination,
        // Ranges below zero turn red, as the hint above the table explains; null shows as no data,
        // while a true 0 prints 0.00.
        cell: ({ discrimination }) =>
          discrimination === null ? (
            <NoData />
          ) : (
            <span className={discrimination < 0 ? 'text-destructive' : undefined}>
              {discrimination.toFixed(2)}
            </span>
          ),
      },
    ],
    [figure],
  )
  return (
    <>
      <Toolbar>
        <AssessmentSelect
          value={assessment}
          onValueChange={setAssessment}
          placeholder="The hardest of all"
        />
        <p className="text-muted-foreground">
          Below 0, strong candidates miss a question more often than weak ones: look at its right
          answer first.
        </p>
      </Toolbar>
      <DataTable
        label="Questions"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ question_id, assessment_id }) => `${question_id} ${assessment_id}`}
        fill
        empty={
          <EmptyState
            icon={LineChart}
            title="No figures yet"
            description="They are counted some minutes after the first results have come in."
          />
        }
      />
    </>
  )
}
