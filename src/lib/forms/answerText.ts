import { phoneText } from '../phone/phone.ts'
import { isObject, readList } from '../read.ts'
import { contactFieldsOf, type FormQuestion, matrixColumnsOf, matrixRowsOf } from './form.ts'
import { addressParts } from './readAnswer.ts'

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

/** The filled entries of a block of fields, each with its key, in the order in which they were asked for. */
export function filledParts(
  answer: Record<string, unknown>,
  { validation }: FormQuestion,
): [key: string, text: string][] {
  const order: readonly string[] = [
    ...contactFieldsOf(validation).map(({ key }) => key),
    ...addressParts,
  ]
  return Object.entries(answer)
    .sort(([a], [b]) => order.indexOf(a) - order.indexOf(b))
    .flatMap(([key, value]) => {
      const text = partText(value)
      return text ? [[key, text]] : []
    })
}

/** An answer in one line, for people. */
export function answerText(answer: unknown, question: FormQuestion): string {
  if (question.type === 'signature') return readList(answer).length ? 'Signed' : ''
  if (question.type === 'legal') return answer === true ? 'Accepted' : String(answer ?? '')
  if (Array.isArray(answer)) return answer.map(String).join('; ')
  if (!isObject(answer)) return String(answer ?? '')
  if (question.type === 'matrix') return matrixText(answer, question)
  if (question.type === 'phone') return phoneText(answer)
  return filledParts(answer, question)
    .map(([, text]) => text)
    .join(', ')
}
