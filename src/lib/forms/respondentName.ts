/*
 * Finds a name and an email address for a respondent among their answers. Both searches go through
 * the questions in form order and stop at the first filled value. The name search then widens to
 * answers by title or key and at last to the metadata, so the surest sources come first.
 */
import { isObject, readFilled, readText } from '../read.ts'
import type { Answers, FormQuestion } from './form.ts'

interface Named {
  answers: Answers
  metadata?: unknown
}

/**
 * Only the text is lowered, so `word` must be given in lower case.
 */
const has = (text: string, word: string) => text.toLowerCase().includes(word)

/** An answer stands under its question's id; files from elsewhere have it under the title. */
export const answerTo = (answers: Answers, { id, title }: FormQuestion): unknown =>
  Object.hasOwn(answers, id)
    ? answers[id]
    : Object.hasOwn(answers, title)
      ? answers[title]
      : undefined

/**
 * A missing part is dropped before joining, so a first name alone gets no stray space. The block's
 * single name, then its email, stand in where neither part is filled.
 */
function contactName(block: Record<string, unknown>): string {
  const names = [block.first_name, block.last_name].flatMap((part) => readFilled(part) ?? [])
  return names.join(' ') || readText(block.name, '') || readText(block.email, '')
}

/** What whoever answered is called, as far as their answers tell; "—" where they don't. */
export function respondentName(
  { answers, metadata }: Named,
  questions: readonly FormQuestion[],
): string {
  for (const question of questions) {
    const answer = answerTo(answers, question)
    const isContact = question.type === 'contact_info' && isObject(answer)
    const name = isContact
      ? contactName(answer)
      : has(question.title, 'name')
        ? readFilled(answer)
        : undefined
    if (name) return name
  }
  const withEmail = questions.filter(({ title }) => has(title, 'email'))
  const entries = Object.entries(answers)
  // The order is the precedence: a question titled "Your email" is tried before an answer whose
  // key contains "name", and metadata comes last.
  const found = [
    ...withEmail.map((question) => answerTo(answers, question)),
    ...entries.filter(([key]) => has(key, 'name')).map(([, value]) => value),
    ...entries.filter(([key]) => has(key, 'email')).map(([, value]) => value),
    ...(isObject(metadata) ? [metadata.name, metadata.email] : []),
  ]
  for (const value of found) {
    const text = readFilled(value)
    if (text) return text
  }
  return '—'
}

/** Where whoever answered can be written to. */
export function respondentEmail(
  { answers }: Pick<Named, 'answers'>,
  questions: readonly FormQuestion[],
): string | undefined {
  for (const question of questions) {
    const answer = answerTo(answers, question)
    const email =
      question.type === 'email'
        ? readFilled(answer)
        : question.type === 'contact_info' && isObject(answer)
          ? readFilled(answer.email)
          : undefined
    if (email) return email
  }
  return undefined
}
