import { isObject, readList } from '../read.ts'
import { type FormQuestion, matrixColumnsOf, matrixRowsOf } from './form.ts'
import { phoneText } from './phone.ts'

/** "Speed → Good, Price → Fair", in the words that people were given. */
export function matrixText(answer: Record<string, unknown>, question: FormQuestion): string {
  const columns = matrixColumnsOf(question.validation)
  return matrixRowsOf(question.validation)
    .flatMap((row, i) => {
      const column = columns[Number(answer[i])]
      return answer[i] === undefined || column === undefined ? [] : `${row} → ${column}`
    })
    .join(', ')
}

const partText = (value: unknown): string =>
  isObject(value) && 'number' in value ? phoneText(value) : String(value ?? '')

/** The filled entries of a block of fields, each with its key. */
export const filledParts = (answer: Record<string, unknown>): [key: string, text: string][] =>
  Object.entries(answer).flatMap(([key, value]) => {
    const text = partText(value)
    return text ? [[key, text]] : []
  })

/** An answer in one line, for people. */
export function answerText(answer: unknown, question: FormQuestion): string {
  if (question.type === 'signature') return readList(answer).length ? 'Signed' : ''
  if (question.type === 'legal') return answer === true ? 'Accepted' : String(answer ?? '')
  if (Array.isArray(answer)) return answer.map(String).join('; ')
  if (!isObject(answer)) return String(answer ?? '')
  if (question.type === 'matrix') return matrixText(answer, question)
  if (question.type === 'phone') return phoneText(answer)
  return filledParts(answer)
    .map(([, text]) => text)
    .join(', ')
}
