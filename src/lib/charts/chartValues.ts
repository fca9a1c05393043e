import { cellWords } from '#lib/databases/cellReading.ts'
import {
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  type LinkedTables,
} from '#lib/databases/model.ts'
import { cellText, cellValue } from '#lib/databases/propertyTypes.ts'
import { isFormulaDate, isFormulaError, readLocalDay } from '#lib/formula/values.ts'
import { readNumber } from '#lib/tables/numberText.ts'
import type { ChartFilter } from './chartConfig.ts'

/** What a cell counts as: a number where it can be read as one, else its text; nothing where it is empty. */
export function countedValue(
  property: DatabaseProperty,
  cell: unknown,
  linked?: LinkedTables,
): number | string | undefined {
  if (typeof cell === 'number') return Number.isFinite(cell) ? cell : undefined
  const value = cellValue(property, cell, linked)
  if (typeof value === 'number') return value
  if (typeof value === 'boolean') return Number(value)
  if (value === null || value === '' || isFormulaError(value)) return undefined
  if (isFormulaDate(value)) return value.serial
  return readNumber(value, '.') ?? value
}

/** Whether a column's cells are dates. The results of formulas say it themselves. */
export const holdsDates = (property: DatabaseProperty, rows: readonly DatabaseRow[]): boolean =>
  property.type === 'date' ||
  (property.type === 'formula' &&
    isFormulaDate(rows.map((row) => cellOf(row, property.id)).find((cell) => cell ?? false)))

/** The forms in which people may have written what a cell holds; numbers stay numbers. */
function writtenForms(property: DatabaseProperty | undefined, cell: unknown): unknown[] {
  if (!property || typeof cell === 'number') return [cell]
  if (property.type === 'date') return [cell, readLocalDay(cell)]
  const isNumeric = property.type === 'number'
  return isNumeric ? [cell] : [cell, cellText(property, cell)]
}

const isBlank = (cell: unknown) => cell === undefined || cell === null || cell === ''

/** A number to compare by; a day stands for its moment, so that days compare with days. */
function comparable(value: unknown): number {
  if (typeof value === 'number') return value
  const day = readLocalDay(value)
  if (day) return Date.parse(day)
  return isBlank(value) ? Number.NaN : Number(cellWords(value))
}

const comparisons: Record<string, (one: number, other: number) => boolean> = {
  gt: (one, other) => one > other,
  lt: (one, other) => one < other,
  gte: (one, other) => one >= other,
  lte: (one, other) => one <= other,
}

/**
 * Whether a cell passes a filter. Options are met by their names as well as by the ids that are stored, and
 * days by their date.
 */
export function passesFilter(
  cell: unknown,
  { operator, value }: Pick<ChartFilter, 'operator' | 'value'>,
  property?: DatabaseProperty,
): boolean {
  if (operator === 'isEmpty') return isBlank(cell)
  if (operator === 'isNotEmpty') return !isBlank(cell)
  const forms = () => writtenForms(property, cell)
  if (operator === 'equals') return forms().includes(value)
  if (operator === 'contains') {
    const wanted = String(value).toLowerCase()
    return forms().some((form) => cellWords(form).toLowerCase().includes(wanted))
  }
  const compare = comparisons[operator]
  // A value that isn't filled in yet counts as 0, as in the filters of a tab.
  const bound = isBlank(value) ? 0 : comparable(value)
  return compare ? compare(comparable(cell), bound) : true
}

export function filterChartRows<Row extends DatabaseRow>(
  rows: readonly Row[],
  properties: readonly DatabaseProperty[],
  filters: readonly ChartFilter[] = [],
): readonly Row[] {
  const tests = filters.map((filter) => {
    const property = properties.find(({ id }) => id === filter.propertyId)
    return (row: Row) => passesFilter(cellOf(row, filter.propertyId), filter, property)
  })
  return tests.length ? rows.filter((row) => tests.every((test) => test(row))) : rows
}
