/*
 * Reads the questions of a form and offers the functions that change them. None of them alters the
 * list in place: each builds a new one and gives it to update, and the result is seen once the
 * caller passes in the changed form. A change to options may carry new logic rules in the same
 * update.
 */
import { arrayMove } from '@dnd-kit/sortable'
import { useMemo } from 'react'
import { withOptions } from '#lib/forms/entries.ts'
import { type FormQuestion, type QuestionValidation, readQuestions } from '#lib/forms/form.ts'
import { readRules, rulesWith } from '#lib/forms/logic.ts'
import { newQuestion } from '#lib/forms/questionTypes.ts'
import type { Form, FormChange } from '../records/forms.ts'

type OptionChange = Parameters<typeof withOptions>[1]

/** The questions of a form, and every way to change them. Without `update` they are only read. */
export function useQuestions(form: Form, update?: (change: FormChange) => unknown) {
  const questions = useMemo(() => readQuestions(form.questions), [form.questions])
  // Takes the complete list, as reorder does too, so a question left out of it is deleted. Without
  // update nothing is written, though add and duplicate still return an id.
  const write = (next: readonly FormQuestion[]) => update?.({ questions: next as never })
  const change = (id: string, partial: Partial<FormQuestion>) =>
    write(
      questions.map((question) => (question.id === id ? { ...question, ...partial } : question)),
    )
  return {
    questions,
    isReadOnly: !update,
    change,
    // The merge is one level deep: a list such as contactFields is replaced whole, and a key given
    // as undefined overwrites the old value.
    changeValidation: (question: FormQuestion, partial: Partial<QuestionValidation>) =>
      change(question.id, { validation: { ...question.validation, ...partial } }),
    changeOptions: (question: FormQuestion, options: OptionChange) => {
      const next = { ...question, ...withOptions(question, options) }
      // The rules are worked out from the question before and after the change. They go into the
      // same update as the questions, so the two aren't stored apart, and are left out where
      // rulesWith returns nothing.
      const rules = rulesWith(readRules(form.logic_rules), question, next)
      update?.({
        questions: questions.map((each) => (each.id === next.id ? next : each)) as never,
        ...(rules && { logic_rules: { rules } as never }),
      })
    },
    /** Behind another one, or at the end: before the last thanks, if there are any. */
    add: (type: string, after?: string): string => {
      const question = newQuestion(type)
      const last = questions.at(-1)
      // The -1 marks that the new question belongs before a closing thankyou.
      const end = last?.type === 'thankyou' && type !== 'thankyou' ? -1 : questions.length
      // Becomes 0 when after is missing or unknown, which lets the next line fall through to the
      // end.
      const place = questions.findIndex(({ id }) => id === after) + 1
      // With four questions, the last a thankyou, a new short_text goes to index 3, or to 2 when
      // after names the second question. A welcome goes to 0 whatever after says.
      const at = type === 'welcome' ? 0 : place || (end < 0 ? questions.length - 1 : end)
      write(questions.toSpliced(at, 0, question))
      return question.id
    },
    duplicate: (id: string): string | undefined => {
      const place = questions.findIndex((question) => question.id === id)
      const source = questions[place]
      if (!source) return undefined
      // The deep clone keeps the copy from sharing nested objects such as validation with its
      // source.
      const copy = newQuestion(source.type, structuredClone(source))
      write(questions.toSpliced(place + 1, 0, copy))
      return copy.id
    },
    remove: (id: string) => write(questions.filter((question) => question.id !== id)),
    reorder: write,
    move: (id: string, by: number) => {
      const place = questions.findIndex((question) => question.id === id)
      const to = place + by
      // A step past either end is ignored. The check on place matters too: an unknown id gives -1,
      // and moving by 1 would otherwise look like a valid target of 0.
      if (place >= 0 && to >= 0 && to < questions.length) write(arrayMove(questions, place, to))
    },
  }
}

export type Questions = ReturnType<typeof useQuestions>
