/*
 * Reads results by workspace or by candidate, and carries out what reviewers do with them: marking
 * as reviewed, keeping a summary, grading an answer. `useAnswersBeside` adds a second look at the
 * results on screen, telling which have answers that were left out of the score. Reviewing and
 * summaries touch results and candidates; grading touches responses, results and invitations,
 * because points move the score.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { changeMany } from '#core/data/changeMany.ts'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type AssessmentResult = Row<'examora_results'>

export const results = defineRecords({
  table: 'examora_results',
  key: 'examora-results',
  scope: 'workspace_id',
  order: [['completed_at', 'desc']],
})

/**
 * At most 500 rows come back for all the candidates together, newest first, so with many
 * candidates it is the oldest results that fall away. No ids means no request.
 */
const ofCandidates = (ids: readonly string[]) =>
  tableQuery({
    key: ['examora-results', 'candidates', ids],
    tables: ['examora_results'],
    enabled: ids.length > 0,
    read: async () =>
      dataOf(
        await supabase
          .from('examora_results')
          .select('*')
          .in('candidate_id', ids)
          .order('completed_at', { ascending: false })
          .limit(500),
      ) ?? [],
  })

export const useResultsOf = (candidateIds: readonly string[]) =>
  useQuery(ofCandidates(candidateIds))

const besideOf = (ids: readonly string[]) =>
  tableQuery({
    key: ['examora-answers-beside', ids],
    tables: ['examora_late_answers'],
    enabled: ids.length > 0,
    // Answers marked `replaced` had counted before and those with `taken_at` have been taken over,
    // so neither is still waiting for a decision.
    read: () =>
      inParts(ids, (part) =>
        supabase
          .from('examora_late_answers')
          .select('invitation_id')
          .in('invitation_id', part)
          .neq('reason', 'replaced')
          .is('taken_at', null),
      ),
  })

/** Of results that nobody has reviewed: whose tests have answers that came late or were overtaken, and don't count so far. */
export function useAnswersBeside(shown: readonly AssessmentResult[]): ReadonlySet<string> {
  // An empty array adds nothing in `flatMap`, so this filters and maps at once: reviewed rows
  // vanish, the others leave their invitation's id.
  const ids = shown.flatMap((row) => (row.reviewed_by ? [] : row.invitation_id))
  const { data } = useQuery(besideOf(ids))
  // While the query loads or is disabled, `data` is undefined and the set is empty. The memo keeps
  // the same set until the data changes, so that components depending on it don't render for
  // nothing.
  return useMemo(() => new Set(data?.map(({ invitation_id }) => invitation_id)), [data])
}

const changes = ['examora_results', 'examora_candidates'] as const

export const markReviewed = (id: string, isReviewed = true) =>
  write({
    run: () => callDatabase('examora_review', { p_result_id: id, p_is_reviewed: isReviewed }),
    changes,
    success: 'Result updated',
    failure: 'Failed to update result',
  })

export const markAllReviewed = (chosen: readonly AssessmentResult[]) =>
  changeMany({
    items: chosen,
    noun: 'result',
    done: 'marked as reviewed',
    nameOf: (result) => result.candidate_name,
    // `callDatabase` gives the bare value, while `changeMany` wants data and error side by side. A
    // call that throws isn't caught here and goes on to `changeMany`.
    ask: async (p_result_ids) => ({
      data: await callDatabase('examora_review_many', { p_result_ids }),
      error: null,
    }),
    changes,
  })

export const keepSummary = (id: string, summary: string) =>
  write({
    run: () => callDatabase('examora_keep_summary', { p_result_id: id, p_summary: summary }),
    changes,
    success: 'Result updated',
    failure: 'Failed to update result',
  })

/** An answer as its grader has it before them. Points are missing where nobody has graded it. */
interface Seen {
  id: string
  answer: Json
  points?: number | null
}

/** Gives an answer its points, or other ones: its grader and the managers may think again. */
export const grade = ({ id, answer, points: former = null }: Seen, points: number, note: string) =>
  write({
    // `p_seen` carries the answer and points as the grader had them on screen, beside the new
    // ones. Raising 3 points to 5 sends `p_points` 5 and `points` 3 in `p_seen`; an answer nobody
    // has graded sends null there, as a missing value is turned into null above.
    run: () =>
      callDatabase('examora_grade', {
        p_id: id,
        p_points: points,
        p_note: note,
        p_seen: { answer, points: former },
      }),
    changes: ['examora_responses', 'examora_results', 'examora_invitations'],
    success: 'Graded',
  })
