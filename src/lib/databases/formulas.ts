import { compileFormula, type Evaluator, resultOf } from '#lib/formula/evaluate.ts'
import { parseFormula } from '#lib/formula/parse.ts'
import { type FormulaReferences, referencesOf } from '#lib/formula/references.ts'
import type { Vocabulary } from '#lib/formula/tokenize.ts'
import {
  dayOfDate,
  type FormulaDate,
  type FormulaError,
  type FormulaValue,
  formulaError,
  isFormulaDate,
  isFormulaError,
  toText,
} from '#lib/formula/values.ts'
import { pageFigures, writePageDay } from '#lib/pageNotation.ts'
import { createFormulaContext, type FormulaSurroundings } from './formulaContext.ts'
import type { DatabaseProperty, DatabaseRow } from './model.ts'

export interface PreparedFormula {
  evaluate: Evaluator
  references: FormulaReferences
}

/** Reads a formula, or fails with what is wrong with it. */
export function prepareFormula(formula: string, vocabulary: Vocabulary): PreparedFormula {
  const tree = parseFormula(formula, vocabulary)
  return { evaluate: compileFormula(tree), references: referencesOf(tree) }
}

export const messageOf = (failure: unknown): string =>
  (failure instanceof Error && failure.message) || 'Unknown error'

/** The column that a formula names and may not use, because it is gone or, in notes, a formula itself. */
export function missingColumn(
  { names }: FormulaReferences,
  properties: readonly DatabaseProperty[],
  vocabulary: Vocabulary,
): string | undefined {
  const isNamed = (name: string) => (property: DatabaseProperty) =>
    vocabulary === 'notes'
      ? property.name.trim() === name && property.type !== 'formula'
      : property.name.trim().toLowerCase() === name.toLowerCase()
  return names.find((name) => !properties.some(isNamed(name)))
}

export const columnMissing = (name: string): FormulaError =>
  formulaError('#REF!', `Property not found: ${name}`)

export type FormulaCheck = { valid: true } | { valid: false; error: string }

/** Checks a formula before it is stored. */
export function validateDatabaseFormula(
  formula: string,
  properties: readonly DatabaseProperty[],
  vocabulary: Vocabulary = 'notes',
): FormulaCheck {
  if (!formula.trim()) return { valid: false, error: 'Formula cannot be empty' }
  try {
    const missing = missingColumn(
      prepareFormula(formula, vocabulary).references,
      properties,
      vocabulary,
    )
    return missing === undefined
      ? { valid: true }
      : { valid: false, error: columnMissing(missing).message }
  } catch (failure) {
    return { valid: false, error: messageOf(failure) }
  }
}

export interface FormulaResult {
  value: number | boolean | FormulaDate | string | null
  type: 'number' | 'boolean' | 'date' | 'text'
  error?: string
}

/** A computed cell as the notes app shows it. */
export function formulaResult(value: FormulaValue): FormulaResult {
  if (isFormulaError(value)) return { value: null, type: 'text', error: value.message }
  if (isFormulaDate(value)) return { value, type: 'date' }
  const type = typeof value
  return { value, type: type === 'number' || type === 'boolean' ? type : 'text' }
}

const failed = (error: string): FormulaResult => ({ value: null, type: 'text', error })

/** One formula for one row of a notes database. For whole tables take `openCalculation`. */
export function evaluateDatabaseFormula(
  formula: string,
  properties: readonly DatabaseProperty[],
  row: DatabaseRow,
  surroundings?: FormulaSurroundings,
): FormulaResult {
  if (!formula.trim()) return failed('Empty formula')
  try {
    const { evaluate, references } = prepareFormula(formula, 'notes')
    const missing = missingColumn(references, properties, 'notes')
    if (missing !== undefined) return failed(columnMissing(missing).message)
    const context = createFormulaContext(properties, [row], 0, {
      ...surroundings,
      exactNames: true,
    })
    return formulaResult(resultOf(evaluate(context)))
  } catch (failure) {
    return failed(messageOf(failure))
  }
}

/**
 * One formula for one row of a spreadsheet, as for a preview while it is typed. It fails when the formula
 * can't be read. The rows are those of `openCalculation`, with the other formulas' results in them.
 */
export function evaluateFormula(
  formula: string,
  properties: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
  currentRowIndex: number,
  surroundings?: FormulaSurroundings,
): FormulaValue {
  const { evaluate, references } = prepareFormula(formula, 'sheet')
  const missing = missingColumn(references, properties, 'sheet')
  if (missing !== undefined) return columnMissing(missing)
  return resultOf(evaluate(createFormulaContext(properties, rows, currentRowIndex, surroundings)))
}

export const formulaDisplayText = toText

/** A year has no comma: only longer figures are grouped. A price of a share keeps its small digits. */
const figures = pageFigures({ maximumFractionDigits: 10, useGrouping: 'min2' })

/** A result as the notes app's cell shows it. */
export function formulaResultText({ value }: FormulaResult): string {
  if (value === null) return '—'
  if (typeof value === 'number') return figures(value)
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return isFormulaDate(value) ? writePageDay(dayOfDate(value)) : value
}
