import type { Day } from '../day.ts'
import { type Cell, textOf } from '../tables/cells.ts'
import { type DayOrder, readCellDay } from '../tables/dayText.ts'
import { type DecimalMark, figureOf, plainDigits } from '../tables/numberText.ts'

/** The day of a cell, or an empty text. Which of day and month comes first is the file's, and people choose it. */
export const normalizeImportDate = (
  cell: Cell | undefined,
  dayOrder: DayOrder = 'day-first',
): Day | '' => {
  const [, year, month, day] = /^((?:19|20)\d\d)(\d\d)(\d\d)$/.exec(textOf(cell)) ?? []
  return readCellDay(year ? `${year}-${month}-${day}` : cell, dayOrder) ?? ''
}

/** "500.00 Dr", "12,50 S": which way it went stands behind the figure. */
const beside = /(?<=\d)\s*(?:dr|cr|[hsdc])\.?$/i

/**
 * The amount of a cell; null where it is empty, and undefined where it can't be read for certain. Without a
 * decimal mark that the whole file settled, a comma before one or two last digits is taken for one.
 */
export function readAmount(
  cell: Cell | undefined,
  decimal: DecimalMark = '.',
): number | null | undefined {
  if (typeof cell === 'object' && 'number' in cell) return cell.number
  if (typeof cell === 'object') return undefined
  const text = textOf(cell).replace(beside, '')
  if (/^[-–—−]?$/.test(text)) return null
  // As spreadsheets write what doesn't fit a narrow column.
  if (/^-?\d([.,]\d+)?e\+?\d{1,2}$/i.test(text)) return Number(text.replace(',', '.'))
  const figure = figureOf(text)
  const digits =
    figure &&
    (plainDigits(figure.body, decimal) ?? plainDigits(figure.body, decimal === '.' ? ',' : '.'))
  if (!digits) return undefined
  return figure.negative ? 0 - Number(digits) : Number(digits)
}

/** The amount of a cell, or nothing. */
export const parseImportAmount = (cell: Cell | undefined, decimal?: DecimalMark) =>
  readAmount(cell, decimal) ?? undefined

/** What banks call a payment that is still waiting, or that never took place. */
export const neverMoved =
  /^(?:umsatz )?(pending|reverted|declined|denied|failed|cancell?ed|authori[sz]ed|rejected|expired|on hold|vorgemerkt|ausstehend|abgelehnt|storniert|en attente|refusé|annulé|pendiente|rechazad[oa]|anulad[oa]|in sospeso|rifiutat[oa]|geweigerd)$/i

type Direction = 'debit' | 'credit'

/** The words by which banks say which way money went. */
const said = (
  [
    ['debit', 'debit|dr|withdraw(?:al|n|als)?|out|outgoing|outflow|paid out|money out|sent'],
    ['credit', 'credit|cr|deposit(?:ed|s)?|in|incoming|inflow|paid in|money in|received|refund'],
  ] as const
).map(([direction, words]) => ({
  direction,
  within: new RegExp(`(^|[^\\p{L}])(${words})(?!\\p{L})`, 'u'),
  alone: new RegExp(
    `^(${words}|${direction === 'debit' ? 'd|s|af|soll|débit' : 'c|h|bij|haben|crédit'})\\.?$`,
    'u',
  ),
}))
/** Said of money that goes out, most of the time: these count where the file writes no signs. */
const usuallyOut =
  /(^|[^\p{L}])(payment|purchase|standing order|fees?|charges?|atm|cheque|check)(?!\p{L})/u

/**
 * Which way money went. A word that says nothing else decides; "credit card payment" gives way to the sign,
 * where the file writes any.
 */
export function directionOf(type: string, value: number, hasSigns: boolean): Direction {
  const text = type.trim().toLowerCase()
  const told =
    said.find(({ alone }) => alone.test(text)) ??
    (hasSigns ? undefined : said.find(({ within }) => within.test(text)))
  if (told) return told.direction
  return value < 0 || (!hasSigns && usuallyOut.test(text)) ? 'debit' : 'credit'
}
