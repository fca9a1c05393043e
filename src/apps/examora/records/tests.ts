import { useQuery } from '@tanstack/react-query'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type AssessmentTest = Row<'examora_tests'>
export type QuestionOption = Row<'examora_question_options'>
export type AssessmentQuestion = Row<'examora_questions'> & { options: QuestionOption[] }

export const tests = defineRecords({
  table: 'examora_tests',
  key: 'examora-tests',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { updated: 'Test updated', removed: 'Test deleted', refused: 'Failed to delete' },
  alsoChanges: ['examora_questions'],
})

export function useExamoraTests(workspaceId: string) {
  const { rows, query, isLoading } = tests.useList(workspaceId)
  return { tests: rows, query, isLoading, updateTest: tests.update, deleteTest: tests.remove }
}

/** The bank: questions of no test. Ten thousand come part by part. */
export const questions = defineRecords({
  table: 'examora_questions',
  key: 'examora-questions',
  scope: 'workspace_id',
  where: { in_bank: true },
  order: [
    ['position', 'asc'],
    ['created_at', 'desc'],
  ],
  messages: { removed: 'Question removed', refused: 'Failed to delete' },
  alsoChanges: ['examora_tests'],
})

type Embedded = Row<'examora_questions'> & { examora_question_options: QuestionOption[] }

export const withOptions = ({ examora_question_options, ...question }: Embedded) => ({
  ...question,
  options: examora_question_options.toSorted((a, b) => a.position - b.position),
})

/** Some questions with their options, or those of a test. */
export async function readQuestions(of: { testId: string } | { ids: readonly string[] }) {
  const query = supabase.from('examora_questions').select('*, examora_question_options(*)')
  const found = dataOf(
    await ('testId' in of ? query.eq('test_id', of.testId) : query.in('id', of.ids))
      .order('position')
      .order('id'),
  )
  return ((found ?? []) as Embedded[]).map(withOptions)
}

export const useTestQuestions = (testId: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['examora-questions', 'test', testId ?? null],
      tables: ['examora_questions', 'examora_question_options'],
      enabled: Boolean(testId),
      read: () => readQuestions({ testId: testId ?? '' }),
    }),
  )

/** A question as people write it: without an id it is a new one. */
export interface QuestionDraft {
  id?: string
  type: string
  content: Record<string, Json>
  points?: number
  difficulty?: string
  category?: string
  tags?: string[]
  explanation?: string | null
  solution?: Record<string, Json>
  copied_from?: string | null
  options?: { id?: string; label: string; is_correct: boolean; solution?: string | null }[]
}

const changes = ['examora_questions', 'examora_question_options', 'examora_tests'] as const

/** Of a question that is stored already, what has changed is enough. */
type GivenQuestion = QuestionDraft | (Partial<QuestionDraft> & { id: string })

/** Stores questions with their options: all of them, or none. */
export const createQuestions = (
  workspaceId: string,
  drafts: readonly GivenQuestion[],
  success: string,
) =>
  write({
    run: () =>
      callDatabase('examora_save_questions', {
        p_workspace_id: workspaceId,
        p_questions: drafts as unknown as Json,
      }),
    changes,
    success,
    failure: 'Failed to add question',
  })

export type TestDraft = Partial<AssessmentTest> & Pick<AssessmentTest, 'title'>

/** Stores a test with its questions together. Those that a colleague added meanwhile stay. */
export const saveTest = (
  workspaceId: string,
  test: TestDraft,
  /** One that was left as it was is only named, in its place. */
  drafts: readonly GivenQuestion[],
  removed: readonly string[] = [],
) =>
  write({
    run: () =>
      callDatabase('examora_save_test', {
        p_workspace_id: workspaceId,
        p_test: test as unknown as Json,
        p_questions: drafts as unknown as Json,
        p_removed: [...removed],
      }),
    changes,
    success: test.id ? 'Test updated' : 'Test created successfully',
    failure: test.id ? 'Failed to update' : 'Failed to create test',
  })

/** A question's copy for a test, or for the bank. */
export const copyOf = (question: AssessmentQuestion): QuestionDraft => ({
  type: question.type,
  content: question.content as Record<string, Json>,
  points: question.points,
  difficulty: question.difficulty,
  category: question.category,
  tags: question.tags,
  explanation: question.explanation,
  solution: question.solution as Record<string, Json>,
  copied_from: question.test_id ? null : question.id,
  options: question.options.map(({ label, is_correct, solution }) => ({
    label,
    is_correct,
    solution,
  })),
})

export async function copyTest(test: AssessmentTest) {
  const { workspace_id, title, description, category, difficulty, tags, settings } = test
  const { duration_minutes, passing_score } = test
  const values = { description, category, difficulty, tags, settings, duration_minutes }
  const questions = await readQuestions({ testId: test.id })
  await saveTest(
    workspace_id,
    { title: `${title} (copy)`.slice(0, 300), passing_score, ...values },
    // Whoever has taken one of the two knows the other, also in another language.
    questions.map((question) => ({ ...copyOf(question), copied_from: question.id })),
  )
}

export const textOf = ({ content }: { content: Json }): string =>
  typeof content === 'object' && content !== null && !Array.isArray(content)
    ? String(content.text ?? '')
    : String(content ?? '')
