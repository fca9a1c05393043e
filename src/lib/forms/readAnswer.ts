/*
 * Checks an untrusted value against the question it is meant to answer and rebuilds or passes it
 * on only in the shape of that type. The main function switches on the type and leaves compound
 * shapes, such as phone numbers, matrices and drawings, to the helpers above it. Undefined means
 * that there is no acceptable answer; nothing here throws on purpose or reports why a value was
 * turned down.
 */
import { isObject, readList, readText } from '../read.ts'
import { storableText } from '../text.ts'
import {
  contactFieldsOf,
  type FormQuestion,
  matrixColumnsOf,
  matrixRowsOf,
  optionsOf,
  pointsOf,
} from './form.ts'
import { otherMark } from './validateAnswer.ts'

/** Of one answer. */
export const mostLetters = 20_000

/**
 * The cut comes after the text was made storable, so the limit holds for what is returned.
 */
const textOf = (value: unknown, most = mostLetters) =>
  typeof value === 'string' ? storableText(value).slice(0, most) : undefined

/**
 * Any object yields all three parts; a number that isn't text becomes an empty one.
 */
const phoneOf = (value: unknown) =>
  isObject(value)
    ? {
        countryCode: readText(value.countryCode, '').slice(0, 8),
        iso: readText(value.iso, '').slice(0, 2),
        number: textOf(value.number, 60) ?? '',
      }
    : undefined

export const addressParts = ['street', 'city', 'region', 'postalCode', 'country'] as const

function matrixOf(question: FormQuestion, value: unknown) {
  if (!isObject(value)) return undefined
  const columns = matrixColumnsOf(question.validation).length
  // Goes through the question's rows, not the sent keys, so surplus keys are dropped. Rows and
  // columns count from 0: with two rows and three columns, { 0: 2, 1: 3 } keeps only row 0, as 3
  // is past the last column.
  const rows = matrixRowsOf(question.validation).flatMap((_, row) => {
    const column = value[row]
    const isThere = Number.isInteger(column) && Number(column) >= 0 && Number(column) < columns
    return isThere ? [[String(row), column] as const] : []
  })
  return rows.length ? Object.fromEntries(rows) : undefined
}

function strokesOf(value: unknown) {
  const strokes = readList(value).slice(0, 500)
  // One allowance of points for the whole drawing, not for each stroke. It is lowered last in the
  // test below, so points without finite coordinates don't use it up.
  let left = 10_000
  const known = strokes.flatMap((stroke) => {
    const points = readList(stroke).flatMap((point) =>
      isObject(point) && Number.isFinite(point.x) && Number.isFinite(point.y) && left-- > 0
        ? { x: Math.round(Number(point.x) * 10) / 10, y: Math.round(Number(point.y) * 10) / 10 }
        : [],
    )
    return points.length ? [points] : []
  })
  return known.length ? known : undefined
}

/**
 * What a page sent for a question, in the shape that its type has; nothing where it is something else. Whoever writes to the
 * server by hand gets no further than the page.
 */
export function readAnswer(question: FormQuestion, value: unknown): unknown {
  const { type, validation = {} } = question
  const options = optionsOf(question)
  // The set drops repeats but keeps the order of first mention, which a ranking relies on. With
  // nothing valid it gives an empty list, not undefined.
  const chosen = () =>
    [...new Set(readList(value))].filter((item) => options.includes(item as string))
  switch (type) {
    case 'phone':
      return phoneOf(value)
    case 'contact_info': {
      if (!isObject(value)) return undefined
      // A hidden field is left out even if a value was sent for it.
      const fields = contactFieldsOf(validation).flatMap(({ key, visible }) => {
        const part = key === 'phone' ? phoneOf(value[key]) : textOf(value[key], 300)
        return visible && part !== undefined ? [[key, part] as const] : []
      })
      return Object.fromEntries(fields)
    }
    case 'address': {
      if (!isObject(value)) return undefined
      // Parts that are blank after trimming are dropped, and an address with none left counts as
      // no answer.
      const parts = addressParts.flatMap((key) => {
        const part = textOf(value[key], 300)?.trim()
        return part ? [[key, part] as const] : []
      })
      return parts.length ? Object.fromEntries(parts) : undefined
    }
    case 'date':
      return /^\d{4}-\d\d-\d\d$/.test(readText(value, '')) && Date.parse(value as string)
        ? value
        : undefined
    case 'time':
      return /^([01]\d|2[0-3]):[0-5]\d$/.test(readText(value, '')) ? value : undefined
    case 'multiple_choice':
      return options.includes(value as string) || (value === otherMark && validation.showOther)
        ? value
        : undefined
    case 'dropdown':
      return options.includes(value as string) ? value : undefined
    case 'yes_no':
      return value === 'Yes' || value === 'No' ? value : undefined
    case 'checkbox':
      return chosen()
    case 'picture_choice':
      if (validation.multipleSelection) return chosen()
      return options.includes(value as string) ? value : undefined
    case 'legal':
      return value === true ? true : undefined
    case 'rating':
    case 'scale':
    case 'nps':
      return pointsOf(question).includes(value as number) ? value : undefined
    // A ranking counts only when complete: of the options A, B and C, the list B, A has 2 of 3 and
    // is refused. Options worded alike count once on both sides.
    case 'ranking': {
      const order = chosen()
      return order.length === new Set(options).size ? order : undefined
    }
    case 'matrix':
      return matrixOf(question, value)
    case 'signature':
      return strokesOf(value)
    // Whatever the page sends for a payment is ignored.
    case 'payment':
      return undefined
    default:
      return textOf(value)
  }
}
