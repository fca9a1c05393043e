import { circleOf } from '#lib/databases/calculation.ts'
import { evaluateFormula, validateDatabaseFormula } from '#lib/databases/formulas.ts'
import type { Cells } from '#lib/databases/model.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  isEmptyCell,
  optionOf,
} from '#lib/databases/model.ts'
import { parseFormula } from '#lib/formula/parse.ts'
import { referencesOf } from '#lib/formula/references.ts'
import { FormulaSyntaxError } from '#lib/formula/tokenize.ts'
import { readObject } from '#lib/read.ts'

export interface FormulaMistake {
  message: string
  /** Where in the formula it is, if it is at one place. */
  at?: number
}

/** The same column with another formula. */
export const withFormula = <Property extends DatabaseProperty>(
  property: Property,
  formula: string,
): Property => ({
  ...property,
  type: 'formula',
  options: { ...readObject(property.options), formula },
})

/** What is wrong with a column's formula; nothing for one that can be stored. */
export function mistakeIn(
  formula: string,
  property: DatabaseProperty,
  properties: readonly DatabaseProperty[],
): FormulaMistake | undefined {
  if (!formula.trim()) return undefined
  try {
    parseFormula(formula, 'sheet')
  } catch (failure) {
    if (failure instanceof FormulaSyntaxError) {
      return { message: failure.message, at: failure.position }
    }
  }
  const check = validateDatabaseFormula(formula, properties, 'sheet')
  if (!check.valid) return { message: check.error }
  const next = properties.map((each) =>
    each.id === property.id ? withFormula(each, formula) : each,
  )
  const circle = circleOf(property.id, next)
  return circle ? { message: circle } : undefined
}

/** A column without any value yet can become a formula column by an equals sign typed into it. */
export const canBecomeFormula = (
  property: DatabaseProperty,
  rows: readonly DatabaseRow[],
): boolean =>
  !property.is_title &&
  ['text', 'number', 'date'].includes(property.type) &&
  rows.every((row) => isEmptyCell(cellOf(row, property.id)))

const isMoney = (property: DatabaseProperty) =>
  optionOf(property, 'format') === 'currency' &&
  (property.type === 'number' || optionOf(property, 'formulaResultType') === 'number')

/**
 * How the results of a new formula are written: as money where it reckons with money. A quotient of two
 * amounts is a plain number.
 */
export function resultFormat(
  formula: string,
  properties: readonly DatabaseProperty[],
  rows: readonly DatabaseRow[],
  row: number,
): Cells {
  const { names } = referencesOf(parseFormula(formula, 'sheet'))
  const wanted = new Set(names.map((name) => name.toLowerCase()))
  const read = properties.filter(({ name }) => wanted.has(name.trim().toLowerCase()))
  const money = read.filter(isMoney)
  if (!money[0] || (money.length > 1 && formula.includes('/'))) return {}
  if (typeof evaluateFormula(formula, properties, rows, Math.max(row, 0)) !== 'number') return {}
  const { currencySymbol, decimalPlaces, currency } = readObject(money[0].options)
  return {
    formulaResultType: 'number',
    format: 'currency',
    ...(currencySymbol !== undefined && { currencySymbol }),
    ...(decimalPlaces !== undefined && { decimalPlaces }),
    ...(currency !== undefined && { currency }),
  }
}
