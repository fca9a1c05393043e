import type { Day } from '../day.ts'
import { type Cell, textOf } from '../tables/cells.ts'
import { type DayOrder, readCellDay } from '../tables/dayText.ts'
import type { DecimalMark } from '../tables/numberText.ts'

/** The day of a cell, or an empty text. Which of day and month comes first is the file's, and people choose it. */
export const normalizeImportDate = (
  cell: Cell | undefined,
  dayOrder: DayOrder = 'day-first',
): Day | '' => readCellDay(cell, dayOrder) ?? ''

/**
 * The amount of a cell, or nothing. Without a decimal mark that the whole file settled, a comma before one or
 * two last digits is taken for one.
 */
export function parseImportAmount(
  cell: Cell | undefined,
  decimal?: DecimalMark,
): number | undefined {
  if (typeof cell === 'object' && 'number' in cell) {
    return Number.isFinite(cell.number) ? cell.number : undefined
  }
  if (typeof cell === 'object') return undefined
  const text = textOf(cell).replace(/[−–]/g, '-')
  // As spreadsheets write what doesn't fit a narrow column.
  if (/^-?\d([.,]\d+)?e\+?\d{1,2}$/i.test(text)) return Number(text.replace(',', '.'))
  const bracketed = /^\((.*)\)$/.exec(text)?.[1]
  const figures = (bracketed ?? text).replace(/[^\d.,-]/g, '')
  const hasDecimalComma = decimal === ',' || (!decimal && /^-?[\d.]+,\d{1,2}-?$/.test(figures))
  const digits = hasDecimalComma
    ? figures.replaceAll('.', '').replace(',', '.')
    : figures.replaceAll(',', '')
  // Some banks write the sign behind the amount.
  const trailing = /^([\d.]+)-$/.exec(digits)?.[1]
  const value = Number.parseFloat(trailing ? `-${trailing}` : digits)
  if (Number.isNaN(value)) return undefined
  return bracketed === undefined ? value : -Math.abs(value)
}

type Direction = 'debit' | 'credit'

/** The words by which banks say which way money went. */
const said: readonly [Direction, RegExp][] = [
  [
    'debit',
    /(^|[^\p{L}])(debit|dr|withdraw(al|n|als)?|out|outgoing|outflow|paid out|sent)(?!\p{L})/u,
  ],
  [
    'credit',
    /(^|[^\p{L}])(credit|cr|deposit(ed|s)?|in|incoming|inflow|paid in|received|refund)(?!\p{L})/u,
  ],
]
/** Said of money that goes out, most of the time: these count where the file writes no signs. */
const usuallyOut =
  /(^|[^\p{L}])(payment|purchase|standing order|fees?|charges?|atm|cheque|check)(?!\p{L})/u

export function directionOf(type: string, value: number, hasSigns: boolean): Direction {
  const text = type.toLowerCase()
  const word = said.find(([, words]) => words.test(text))?.[0]
  if (word) return word
  return value < 0 || (!hasSigns && usuallyOut.test(text)) ? 'debit' : 'credit'
}
