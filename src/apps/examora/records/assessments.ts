/*
 * Lists the assessments of a workspace and changes them, and makes three database calls about a
 * single one: finding its gaps, scoring it again, and opening or closing practice. The calls that
 * write name the tables they change, and `useGaps` names the tables its answer rests on.
 * `practise` changes `examora_assessments`, which `useGaps` also names, so the two meet there.
 */
import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'

export type Assessment = Row<'examora_assessments'>
/** A test of an assessment, and how much it counts beside the others. */
export interface AssessmentPart {
  test_id: string
  weight: number
}

/**
 * The cast goes through `unknown`, so the compiler vouches for nothing here. Anything but an
 * array, null included, gives an empty list; the items themselves aren't checked.
 */
export const partsOf = ({ tests }: Pick<Assessment, 'tests'>) =>
  (Array.isArray(tests) ? tests : []) as unknown as AssessmentPart[]

export const assessments = defineRecords({
  table: 'examora_assessments',
  key: 'examora-assessments',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Assessment created',
    updated: 'Assessment updated',
    removed: 'Assessment deleted',
  },
})

export function useExamoraAssessments(workspaceId: string) {
  const { rows, query, isLoading } = assessments.useList(workspaceId)
  return {
    assessments: rows,
    query,
    isLoading,
    createAssessment: assessments.add,
    updateAssessment: assessments.update,
    deleteAssessment: assessments.remove,
  }
}

/** What is missing before anybody can be invited. */
export const useGaps = (assessmentId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['examora-gaps', assessmentId ?? null],
      tables: ['examora_assessments', 'examora_questions', 'examora_question_options'],
      enabled: Boolean(assessmentId),
      // The fallback is there for the type: without an id `enabled` is false, so the query doesn't
      // start by itself.
      read: () => callDatabase('examora_gaps', { p_assessment_id: assessmentId ?? '' }),
    }),
  )

export const scoreAgain = (assessmentId: string) =>
  write({
    run: () => callDatabase('examora_score_again', { p_assessment_id: assessmentId }),
    changes: ['examora_results', 'examora_invitations'],
    success: (count) => `Scoring ${plural(count, 'result')} again`,
  })

export const practise = (assessmentId: string, isOpen: boolean) =>
  write({
    run: () =>
      callDatabase('examora_practise', { p_assessment_id: assessmentId, p_is_open: isOpen }),
    changes: ['examora_assessments'],
    success: isOpen ? 'Open to practise' : 'Practice ended',
  })
