import { isPhoneEmpty, validatePhone } from '../phone/phone.ts'
import { isObject, readObject, readText } from '../read.ts'
import {
  contactFieldsOf,
  type FormQuestion,
  isLayoutOnly,
  matrixRowsOf,
  type QuestionValidation,
} from './form.ts'

/** Stands for "Other" among the chosen options; what was typed stands beside it. */
export const otherMark = '__other__'

/** Why an answer can't be taken. Messages with a key are shown in the visitor's language. */
export interface Mistake {
  key?: 'required' | 'invalidEmail' | 'invalidUrl' | 'invalidNumber'
  text: string
}

export const keyedMessages = {
  required: 'This field is required',
  invalidEmail: 'Please enter a valid email address',
  invalidUrl: 'Please enter a valid URL starting with http:// or https://',
  invalidNumber: 'Please enter a valid number',
} as const satisfies Record<NonNullable<Mistake['key']>, string>

const keyed = (key: NonNullable<Mistake['key']>): Mistake => ({ key, text: keyedMessages[key] })

const isBlank = (value: unknown) =>
  value === undefined ||
  value === null ||
  (typeof value === 'string' && value.trim() === '') ||
  (Array.isArray(value) && value.length === 0)

const isFieldEmpty = (key: string, value: unknown) =>
  key === 'phone' ? isPhoneEmpty(value) : isBlank(value)

/** Whether a value counts as no answer for a question of this type. */
export function isAnswerEmpty(
  value: unknown,
  type: string,
  validation?: QuestionValidation,
): boolean {
  if (type === 'phone') return isPhoneEmpty(value)
  if (type === 'legal') return value !== true
  if (type === 'payment') return false
  if (type === 'contact_info') {
    if (!isObject(value)) return true
    return contactFieldsOf(validation)
      .filter(({ visible }) => visible)
      .every(({ key }) => isFieldEmpty(key, value[key]))
  }
  if (isBlank(value)) return true
  if (type === 'matrix') {
    if (!isObject(value)) return true
    return matrixRowsOf(validation).some((_, row) => isBlank(value[row]))
  }
  return false
}

const isEmailAnswer = (text: string) =>
  !text.includes('..') && /^[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}$/i.test(text)

const isUrlAnswer = (text: string) =>
  /^https?:\/\/(?:[a-zA-Z\d](?:[a-zA-Z\d-]{0,61}[a-zA-Z\d])?\.)+[a-zA-Z]{2,}(?::\d{2,5})?(?:[/?#]\S*)?$/.test(
    text,
  )

const decimal = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i

/** What keeps a visitor from going on, if anything. `other` is what they typed for "Other". */
export function validateAnswer(
  question: FormQuestion | undefined,
  answer: unknown,
  other = '',
): Mistake | undefined {
  if (!question || isLayoutOnly(question.type)) return undefined
  const { type, required, validation = {} } = question
  if (isAnswerEmpty(answer, type, validation)) return required ? keyed('required') : undefined

  const text = readText(answer, '')
  const trimmed = text.trim()
  if (type === 'email' && text && !isEmailAnswer(trimmed)) return keyed('invalidEmail')
  if (type === 'phone') return told(validatePhone(answer))
  if (type === 'url' && text && !isUrlAnswer(trimmed)) return keyed('invalidUrl')
  if (type === 'number' && text) return numberMistake(trimmed, validation)
  if ((type === 'short_text' || type === 'long_text') && text) {
    const { minLength = 0, maxLength = 0 } = validation
    if (minLength > 0 && text.length < minLength) {
      return told(`Must be at least ${minLength} characters`)
    }
    if (maxLength > 0 && text.length > maxLength) {
      return told(`Must be at most ${maxLength} characters`)
    }
  }
  if (type === 'contact_info') return contactMistake(readObject(answer), validation)
  const isOther = answer === otherMark || (Array.isArray(answer) && answer.includes(otherMark))
  if (type === 'multiple_choice' && validation.showOther && isOther && required && !other.trim()) {
    return told('Please specify your answer for "Other"')
  }
  return undefined
}

const told = (text: string | undefined): Mistake | undefined => (text ? { text } : undefined)

function numberMistake(text: string, { min, max }: QuestionValidation) {
  const number = decimal.test(text) ? Number(text) : Number.NaN
  if (!Number.isFinite(number)) return keyed('invalidNumber')
  if (min !== undefined && number < min) return told(`Minimum value is ${min}`)
  if (max !== undefined && number > max) return told(`Maximum value is ${max}`)
  return undefined
}

function contactMistake(answer: Record<string, unknown>, validation: QuestionValidation) {
  for (const { key, label, visible, required } of contactFieldsOf(validation)) {
    if (!visible) continue
    const value = answer[key]
    if (isFieldEmpty(key, value)) {
      if (required) return told(`${label} is required`)
      continue
    }
    if (key === 'email' && !isEmailAnswer(readText(value, '').trim())) {
      return told(keyedMessages.invalidEmail)
    }
    const phone = key === 'phone' ? validatePhone(value) : undefined
    if (phone) return told(phone)
  }
  return undefined
}
