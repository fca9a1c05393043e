/*
 * Reads the answers of a form, the counts made of them, and the questions that they were given to.
 * Counting is left to database functions, whose queries are keyed by form and question and name
 * the answers' table as their source. `useAskedQuestions` joins the form as it stands with its
 * stored versions, so that an old answer can be shown with the question that was asked then.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { type FormQuestion, readQuestions } from '#lib/forms/form.ts'
import { answerable } from '#lib/forms/logic.ts'
import type { AnswerCount } from '#lib/forms/summary.ts'
import { readObject } from '#lib/read.ts'
import type { Form } from './forms.ts'

export type FormResponse = Row<'inquira_responses'>

export const responses = defineRecords({
  table: 'inquira_responses',
  key: 'inquira-responses',
  scope: 'form_id',
  order: [['submitted_at', 'desc']],
  messages: { removed: 'Answer deleted' },
})

/** With their files. */
export const removeAnswers = (chosen: readonly FormResponse[]) =>
  responses.removeMany(chosen, { noun: 'answer', nameOf: ({ respondent }) => respondent })

/**
 * The newest version comes first, and `useAskedQuestions` relies on this order when versions
 * disagree about a question.
 */
export const versions = defineRecords({
  table: 'inquira_versions',
  key: 'inquira-versions',
  scope: 'form_id',
  order: [['version_number', 'desc']],
})

export const answerCounts = (formId: string, questionId: string) =>
  tableQuery({
    key: ['inquira-answer-counts', formId, questionId],
    tables: ['inquira_responses'],
    // The cast only tells the compiler what the rows are; nothing checks them here, so
    // `AnswerCount` has to stay in step with the database function.
    read: async () =>
      (await callDatabase('inquira_count_answers', {
        p_form_id: formId,
        p_question_id: questionId,
      })) as unknown as AnswerCount[],
  })

export const peopleCount = (formId: string, questionId: string) =>
  tableQuery({
    key: ['inquira-people-count', formId, questionId],
    tables: ['inquira_responses'],
    read: () =>
      callDatabase('inquira_count_people', { p_form_id: formId, p_question_id: questionId }),
  })

/** The latest texts, where there is nothing to count. */
export const latestAnswers = (formId: string, questionId: string) =>
  tableQuery({
    key: ['inquira-latest-answers', formId, questionId],
    tables: ['inquira_responses'],
    read: () =>
      callDatabase('inquira_latest_answers', { p_form_id: formId, p_question_id: questionId }),
  })

/**
 * The questions behind a form's answers: each answer is read with those that its version had. What was taken out of the form
 * since stands behind the others.
 */
export function useAskedQuestions(form: Form) {
  const query = useQuery(versions.list(form.id))
  return useMemo(() => {
    const byVersion = new Map(
      query.data?.map(({ id, form_snapshot }) => [
        id,
        readQuestions(readObject(form_snapshot).questions),
      ]),
    )
    // Serves both as the first source of questions and as what `askedIn` falls back on while
    // versions are loading or when an id isn't among them.
    const current = readQuestions(form.questions)
    const all = new Map<string, FormQuestion>()
    // The first question met under an id wins, so the current wording comes before that of any
    // version, and a newer version before an older one. With a and c in the form now, a and b in
    // version 2, and b and d in version 1, the result is a, c, b, d, with b as version 2 had it.
    for (const question of [current, ...byVersion.values()].flatMap(answerable)) {
      if (!all.has(question.id)) all.set(question.id, question)
    }
    // Built from every current question, not only the answerable ones, so a question counts as
    // removed only when its id is gone from the form.
    const isHere = new Set(current.map(({ id }) => id))
    return {
      query,
      questions: [...all.values()],
      isRemoved: ({ id }: FormQuestion) => !isHere.has(id),
      /** All questions as somebody was given them. */
      askedIn: (versionId: string): readonly FormQuestion[] => byVersion.get(versionId) ?? current,
      /** One question as each version had it. */
      versionsOf: (questionId: string): ReadonlyMap<string, FormQuestion> =>
        new Map(
          [...byVersion].flatMap(([version, questions]) => {
            // Versions that lack the question are left out of the map, so a lookup gives undefined
            // for them.
            const found = questions.find(({ id }) => id === questionId)
            return found ? [[version, found] as const] : []
          }),
        ),
    }
  }, [query, form.questions])
}

export type AskedQuestions = ReturnType<typeof useAskedQuestions>
