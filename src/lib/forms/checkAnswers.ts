import type { Answers, FormContent } from './form.ts'
import { answerable, pathThrough, readRules } from './logic.ts'
import { readAnswer } from './readAnswer.ts'
import { isAnswerEmpty, type Mistake, otherMark, validateAnswer } from './validateAnswer.ts'

interface Checked {
  /** As they are stored: what logic passed over, and what wasn't answered, isn't there. */
  answers: Answers
  /** The first question whose answer can't be taken. */
  mistake?: Mistake & { questionId: string }
}

/** No money has come by itself: people pay on the author's own page. */
const unpaid = 'Not confirmed'

/** Goes through everything that a visitor sent as their page did, step by step. */
export function checkAnswers(
  { questions, logic_rules }: Pick<FormContent, 'questions' | 'logic_rules'>,
  sent: Answers,
  others: Readonly<Record<string, string>> = {},
  /** Somebody on their way has come to the payments alone that their page names. */
  isFinal = true,
): Checked {
  const read = Object.fromEntries(
    answerable(questions).map((question) => [question.id, readAnswer(question, sent[question.id])]),
  )
  const path = answerable(pathThrough(questions, readRules(logic_rules), read))
  const answers: Record<string, unknown> = {}
  let mistake: Checked['mistake']
  for (const question of path) {
    const { id, type, validation } = question
    const answer = read[id]
    const other = (others[id] ?? '').trim().slice(0, 1000)
    const wrong = validateAnswer(question, answer, other)
    if (wrong) mistake ??= { ...wrong, questionId: id }
    else if (type === 'payment') {
      if (isFinal || sent[id] === true) answers[id] = unpaid
    } else if (!isAnswerEmpty(answer, type, validation) || (type === 'matrix' && answer)) {
      // Of a matrix that nobody has to fill in, the rows count that were.
      answers[id] = answer === otherMark ? other || 'Other' : answer
    }
  }
  return { answers, mistake }
}
