import { dayOf } from '#lib/day.ts'
import { writePageDay } from '#lib/pageNotation.ts'
import { readList, readObject } from '#lib/read.ts'
import { cellWords, comparedWith, leadingNumber } from './cellReading.ts'
import { cellOf, type DatabaseProperty, type DatabaseRow, isEmptyCell, optionOf } from './model.ts'

export interface ValidationRule {
  id: string
  type: string
  enabled: boolean
  value?: unknown
  value2?: unknown
  message?: string
}

export interface ValidationError {
  rowId: string
  colId: string
  ruleId: string
  ruleType: string
  message: string
}

interface CheckedCell {
  value: unknown
  text: string
  /** Whether another row of the column holds the same value. */
  isRepeated: () => boolean
}

/** What is wrong with a cell, or nothing. */
type Check = (cell: CheckedCell, rule: ValidationRule) => string | false

/** A bound as it was entered: one that never was is none, an emptied one is 0. */
const bound = (value: unknown) =>
  value === undefined || value === null ? Number.NaN : Number(value)

const longestTested = 10_000

function matchesPattern(text: string, pattern: string): boolean {
  if (!pattern || text.length > longestTested) return true
  try {
    return new RegExp(pattern, 'u').test(text)
  } catch {
    return true
  }
}

const dateWords = (value: unknown) => {
  const text = cellWords(value)
  return writePageDay(text.length === 10 ? text : dayOf(new Date(text)))
}

/** Comparisons with NaN are false: without a number or a date on either side nothing is wrong. */
const checks: Record<string, Check> = {
  min: ({ value }, rule) =>
    leadingNumber(value) < bound(rule.value) && `Must be at least ${rule.value}`,
  max: ({ value }, rule) =>
    leadingNumber(value) > bound(rule.value) && `Must be at most ${rule.value}`,
  numberRange: ({ value }, rule) => {
    const [number, least, most] = [leadingNumber(value), bound(rule.value), bound(rule.value2)]
    const isOutside = !Number.isNaN(least + most) && (number < least || number > most)
    return isOutside && `Must be between ${rule.value} and ${rule.value2}`
  },
  minLength: ({ text }, { value }) =>
    text.length < bound(value) && `Must be at least ${value} characters`,
  maxLength: ({ text }, { value }) =>
    text.length > bound(value) && `Must be at most ${value} characters`,
  regex: ({ text }, { value }) =>
    !matchesPattern(text, cellWords(value)) && `Must match pattern: ${value}`,
  unique: ({ isRepeated }) => isRepeated() && 'Value must be unique',
  email: ({ text }) => !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text) && 'Must be a valid email',
  url: ({ text }) => !URL.canParse(text) && 'Must be a valid URL',
  dateAfter: ({ value }, rule) =>
    comparedWith(rule.value)(value) <= 0 && `Must be after ${dateWords(rule.value)}`,
  dateBefore: ({ value }, rule) =>
    comparedWith(rule.value)(value) >= 0 && `Must be before ${dateWords(rule.value)}`,
  customList: ({ text }, { value }) => {
    const allowed = readList(value)
    return allowed.length > 0 && !allowed.includes(text) && `Must be one of: ${allowed.join(', ')}`
  },
}

function checkCell(rule: ValidationRule, cell: CheckedCell): string | undefined {
  if (isEmptyCell(cell.value) || (Array.isArray(cell.value) && !cell.value.length)) {
    return rule.type === 'required' ? rule.message || 'This field is required' : undefined
  }
  const wrong = Object.hasOwn(checks, rule.type) && checks[rule.type]!(cell, rule)
  return wrong ? rule.message || wrong : undefined
}

/** What one rule says about one cell. For a whole table take `findValidationErrors`. */
export const validateCellValue = (
  rule: ValidationRule,
  value: unknown,
  text: string,
  columnValues: readonly unknown[],
  rowIndex: number,
): string | undefined =>
  checkCell(rule, {
    value,
    text,
    isRepeated: () => columnValues.some((other, index) => index !== rowIndex && other === value),
  })

const rulesOf = (property: DatabaseProperty) =>
  readList(readObject(optionOf(property, 'validation')).rules).filter(
    (rule): rule is ValidationRule => readObject(rule).enabled === true,
  )

export interface ValidationResult {
  /** By row id, a colon and property id; only the cells that break a rule. */
  errorMap: Map<string, ValidationError[]>
  totalErrors: number
  errorCellCount: number
}

/**
 * Everything in a table that breaks its columns' rules. People write the patterns among them, and a bad
 * one can take minutes: run it in a worker that can be stopped.
 */
export function findValidationErrors(
  properties: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
): ValidationResult {
  const errorMap: ValidationResult['errorMap'] = new Map()
  let totalErrors = 0
  for (const property of properties) {
    const rules = rulesOf(property)
    if (!rules.length) continue
    const values = rows.map((row) => cellOf(row, property.id))
    const counts = new Map<unknown, number>()
    for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1)
    for (const [index, row] of rows.entries()) {
      const value = values[index]
      const cell = {
        value,
        text: cellWords(value),
        isRepeated: () => counts.get(value)! > 1,
      }
      const errors = rules.flatMap((rule) => {
        const message = checkCell(rule, cell)
        const place = { rowId: row.id, colId: property.id, ruleId: rule.id, ruleType: rule.type }
        return message === undefined ? [] : { ...place, message }
      })
      if (errors.length) errorMap.set(`${row.id}:${property.id}`, errors)
      totalErrors += errors.length
    }
  }
  return { errorMap, totalErrors, errorCellCount: errorMap.size }
}
