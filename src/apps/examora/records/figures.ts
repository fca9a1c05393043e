/*
 * Reads figures that the database computes for a workspace. The hooks here go through
 * `useFigures`, which takes the name of a database function, its arguments and the tables the
 * answer depends on. Where the generated return type is too loose, a hook names the shape itself,
 * as with `Counts` or `Spread`; that is a promise to the compiler and isn't checked at run time.
 * `everyDay` then fills the gaps in a row of days for a chart.
 */
import { useQuery } from '@tanstack/react-query'
import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Database } from '#lib/database.generated.ts'
import { addDays, type Day, daysBetween, localToday } from '#lib/day.ts'

type Functions = Database['public']['Functions']
/**
 * Keeps `useFigures` to database functions whose name starts with `examora_`; a wrong name fails
 * to compile.
 */
type Counted = keyof Functions & `examora_${string}`

/** Figures that the database works out, read anew whenever one of these tables changes. */
export function useFigures<Answer = never, Name extends Counted = Counted>(
  name: Name,
  args: Functions[Name]['Args'] & { p_workspace_id?: string },
  tables: TableName[],
) {
  // The arguments are part of the key, so each set of them has its own cached answer. An empty
  // workspace id holds the query back, but one that is left out doesn't, as undefined differs from
  // ''.
  return useQuery(
    tableQuery({
      key: [name, args],
      tables,
      enabled: args.p_workspace_id !== '',
      // Without a given `Answer` the generated type of the function is used. The brackets around
      // `never` are needed: a bare `Answer extends never` would itself come out as never.
      read: async () =>
        (await callDatabase(name, args)) as unknown as [Answer] extends [never]
          ? Functions[Name]['Returns']
          : Answer,
    }),
  )
}

export interface Counts {
  tests: number
  questions: number
  assessments: number
  candidates: Partial<Record<string, number>>
  invitations: Partial<Record<string, number>>
  to_review: number
  to_grade: number
}

const recordTables: TableName[] = [
  'examora_tests',
  'examora_questions',
  'examora_assessments',
  'examora_candidates',
  'examora_invitations',
  'examora_results',
]

export const useCounts = (workspaceId: string) =>
  useFigures<Counts>('examora_counts', { p_workspace_id: workspaceId }, recordTables)

export const useAssessmentFigures = (workspaceId: string) =>
  useFigures('examora_assessment_figures', { p_workspace_id: workspaceId }, ['examora_invitations'])

export const useDays = (workspaceId: string, since: Day | undefined) =>
  useFigures('examora_days', { p_workspace_id: workspaceId, p_since: since }, [
    'examora_invitations',
    'examora_candidates',
  ])

/** What a chart needs of each day until today: one on which nothing happened has zeros, or the days around it would join. */
export function everyDay(rows: readonly DayCounts[], since = rows[0]?.day): DayCounts[] {
  // Days are looked up by value, so gaps in the rows do no harm. Without `since` the first row
  // decides where the chart begins, so the earliest day has to come first.
  const known = new Map(rows.map((row) => [row.day, row]))
  // Both ends count: from three days ago until today is 3 + 1 = 4 days. No rows and no `since`
  // give an empty list, as does a start of tomorrow, -1 + 1 = 0.
  const length = since ? daysBetween(since, localToday()) + 1 : 0
  return Array.from({ length }, (_, i) => {
    // `since` is surely set here, as without it the length is 0 and this never runs.
    const day = addDays(since!, i)
    const { invited, completed } = known.get(day) ?? { invited: 0, completed: 0 }
    return { day, invited, completed }
  })
}
interface DayCounts {
  day: Day
  invited: number
  completed: number
}

export interface Spread {
  count: number
  average: number | null
  passed: number
  p25: number | null
  p50: number | null
  p75: number | null
  p90: number | null
  buckets: number[]
}

export const useSpread = (workspaceId: string, assessmentId?: string, since?: Day) =>
  useFigures<Spread>(
    'examora_spread',
    { p_workspace_id: workspaceId, p_assessment_id: assessmentId, p_since: since },
    ['examora_invitations'],
  )

export interface Benchmarks {
  /** Of each assessment: below which score 25, 50, 75 and 90 of a hundred people stay. */
  marks: Partial<Record<string, number[]>>
  months: { month: Day; average: number; p25: number; p75: number; people: number }[]
}

export const useBenchmarks = (workspaceId: string) =>
  useFigures<Benchmarks>('examora_benchmarks', { p_workspace_id: workspaceId }, [
    'examora_invitations',
  ])

/** Mean scores by the names of sections: of the workspace, or of each of some candidates. */
export const useSections = (workspaceId: string, candidateIds?: string[]) =>
  useFigures('examora_sections', { p_workspace_id: workspaceId, p_candidate_ids: candidateIds }, [
    'examora_results',
  ])
