/*
 * Builds full question drafts from a few arguments. The base helper sets one point and no options,
 * then spreads the given values over them, so these win. The spread replaces content as a whole,
 * which is why code has to repeat the text.
 */
import type { QuestionDraft } from '../records/tests.ts'

/** Short ways to write down questions that come with the app. */
const question = (
  type: string,
  text: string,
  values: Partial<QuestionDraft> = {},
): QuestionDraft => ({
  type,
  content: { text },
  points: 1,
  options: [],
  ...values,
})

export const choose = (text: string, right: string, others: string[], explanation?: string) => {
  // The right answer stands among the others in the order of their letters, which tells nothing.
  const labels = [right, ...others].sort((a, b) =>
    a.localeCompare(b, 'en', { numeric: true, sensitivity: 'base' }),
  )
  // The right answer is found again by its label after sorting, so none of the others may be equal
  // to it. Numeric sorting puts “5 minutes” between “1 minute” and “20 minutes”.
  return question('multiple_choice', text, {
    explanation,
    options: labels.map((label) => ({ label, is_correct: label === right })),
  })
}

export const isTrue = (text: string, answer: boolean, explanation?: string) =>
  question('true_false', text, {
    explanation,
    options: [
      { label: 'True', is_correct: answer },
      { label: 'False', is_correct: !answer },
    ],
  })

export const number = (text: string, answer: number, explanation?: string) =>
  question('numeric', text, { explanation, options: [{ label: String(answer), is_correct: true }] })

/**
 * Entries have to be given in the right order: each is marked correct, and only their position
 * holds the answer.
 */
export const inOrder = (text: string, entries: string[]) =>
  question('ranking', text, {
    points: 2,
    options: entries.map((label) => ({ label, is_correct: true })),
  })

export const write = (text: string, model: string, points = 5) =>
  question('open_ended', text, { points, solution: { model } })

export const code = (text: string, language: string, starter_code: string, model: string) =>
  question('code', text, {
    content: { text, language, starter_code },
    points: 8,
    solution: { model },
  })

/**
 * Carries no points and no options, because no answer is right or wrong.
 */
export const agree = (text: string) => question('likert', text, { points: 0 })
