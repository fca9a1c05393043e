import { dayOfDate, isFormulaDate } from '#lib/formula/values.ts'
import { sum, tidy } from '#lib/number.ts'
import { writePageDay } from '#lib/pageNotation.ts'
import { cellNumber } from './cellReading.ts'
import { formatNumberValue, numberFormat } from './formatNumber.ts'
import { type DatabaseProperty, isEmptyCell } from './model.ts'
import { cellValue } from './propertyTypes.ts'

/** What a spreadsheet's summary row can say of a column, with its labels. */
export const summaryKinds = {
  none: 'None',
  count: 'Count all',
  count_values: 'Count values',
  count_empty: 'Count empty',
  count_unique: 'Count unique',
  sum: 'Sum',
  avg: 'Average',
  min: 'Min',
  max: 'Max',
  percent_empty: '% Empty',
  percent_filled: '% Filled',
} as const

export type SummaryKind = keyof typeof summaryKinds

export interface SummaryAggregate {
  fn: SummaryKind
  value: number | string | null
  /** "__NUMBER__" where the column's format still has to write the value. */
  formattedValue: string
}

const numericTypes = new Set(['number', 'rating', 'progress', 'formula', 'rollup'])

const least = (numbers: readonly number[]) => numbers.reduce((a, b) => Math.min(a, b))
const largest = (numbers: readonly number[]) => numbers.reduce((a, b) => Math.max(a, b))

const figures: Partial<Record<SummaryKind, (numbers: readonly number[]) => number>> = {
  sum: (numbers) => tidy(sum(numbers)),
  avg: (numbers) => tidy(sum(numbers) / numbers.length),
  min: least,
  max: largest,
}

/** One figure about a column's cells. */
export function computeSummary(
  fn: SummaryKind,
  cells: readonly unknown[],
  property: DatabaseProperty,
): SummaryAggregate {
  const filled = cells.filter((cell) => !isEmptyCell(cell))
  const count = (value: number): SummaryAggregate => ({ fn, value, formattedValue: String(value) })
  const share = (part: number): SummaryAggregate => {
    const value = cells.length ? Math.round((part * 100) / cells.length) : 0
    return { fn, value, formattedValue: `${value}%` }
  }
  if (fn === 'none') return { fn, value: null, formattedValue: '' }
  if (fn === 'count') return count(cells.length)
  if (fn === 'count_values') return count(filled.length)
  if (fn === 'count_empty') return count(cells.length - filled.length)
  if (fn === 'count_unique') return count(new Set(filled.map((cell) => JSON.stringify(cell))).size)
  if (fn === 'percent_empty') return share(cells.length - filled.length)
  if (fn === 'percent_filled') return share(filled.length)

  const work = figures[fn]!
  const dates = filled.map((cell) => cellValue(property, cell)).filter(isFormulaDate)
  if (dates.length) {
    if (fn !== 'min' && fn !== 'max') return { fn, value: null, formattedValue: '—' }
    const date = { serial: work(dates.map(({ serial }) => serial)) }
    const day = dayOfDate(date)
    return { fn, value: day, formattedValue: writePageDay(day) }
  }
  const numbers = filled.map(cellNumber).filter((number) => !Number.isNaN(number))
  if (!numericTypes.has(property.type) || !numbers.length) {
    return { fn, value: null, formattedValue: '—' }
  }
  return { fn, value: work(numbers), formattedValue: '__NUMBER__' }
}

/** The summary as it is shown. An average has at least two decimal places. */
export function formatSummaryValue(
  { fn, value, formattedValue }: SummaryAggregate,
  property: DatabaseProperty,
): string {
  if (formattedValue !== '__NUMBER__') return formattedValue
  const format = numberFormat(property.options)
  if (fn !== 'avg') return formatNumberValue(value, format)
  return formatNumberValue(value, {
    ...format,
    decimalPlaces: Math.max(format.decimalPlaces ?? 0, 2),
  })
}
