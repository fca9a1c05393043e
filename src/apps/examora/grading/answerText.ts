/*
 * Turns a stored answer into readable text, with option ids replaced by their labels and a
 * question mark for an id that has no option.
 */
import { isObject, readList, readText } from '#lib/read.ts'
import type { PaperQuestion } from '../quiz/paper.ts'

/** An answer in the words of its question. */
export function answerText(
  question: Pick<PaperQuestion, 'options' | 'content'>,
  answer: unknown,
): string {
  const nameOf = (id: string) => question.options.find((option) => option.id === id)?.label ?? '?'
  if (Array.isArray(answer))
    return readList(answer)
      .map((id) => nameOf(String(id)))
      .join(', ')
  if (!isObject(answer)) return String(answer ?? '')
  if ('text' in answer) return readText(answer.text, '')
  // A plain object maps option ids to column indexes, so { a: 1 } prints a's label and the second
  // column.
  return Object.entries(answer)
    .map(([id, column]) => `${nameOf(id)}: ${question.content.columns?.[Number(column)] ?? '?'}`)
    .join('\n')
}
