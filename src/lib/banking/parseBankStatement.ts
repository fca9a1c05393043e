import { bookedDigits } from '../currency.ts'
import type { Day } from '../day.ts'
import { roundTo } from '../number.ts'
import { type Cell, isBlankRow, textOf } from '../tables/cells.ts'
import type { DayOrder } from '../tables/dayText.ts'
import { type ColumnMatch, findHeaderRow, matchColumns } from '../tables/fields.ts'
import type { DecimalMark } from '../tables/numberText.ts'
import type { RowProblem } from '../tables/records.ts'
import { type BalanceCheck, followBalances } from './runningBalance.ts'
import { directionOf, neverMoved, normalizeImportDate, readAmount } from './statementCells.ts'
import { type StatementField, statementFields } from './statementFields.ts'
import { currencyIn, readStatementMetadata, type StatementMetadata } from './statementMetadata.ts'

export interface StatementReading {
  /** The column of each field; found by the headers where none is given. */
  match?: Partial<ColumnMatch>
  headerRow?: number
  dayOrder?: DayOrder
  decimal?: DecimalMark
  /** For a bank that writes what came below 0, and for cards that write what was spent above it. */
  invert?: boolean
  /** The account's own. Rows in another one didn't move its money. */
  currency?: string
}

/** One movement of the file. */
interface StatementRow {
  /** As the file counts: its first row is 1. */
  row: number
  date: Day | ''
  description: string
  /** With its sign: money that went out is below 0. */
  amount: number
  /** What the bank took for it, where the amount doesn't hold that. */
  fee: number
  txn_type: 'debit' | 'credit'
  category: string
  reference: string
  value_date: Day | ''
  balance: number | null
}

interface Parsed {
  rows: StatementRow[]
  errors: string[]
  warnings: string[]
  /** Rows that didn't move this account's money, such as a payment that is still pending. */
  leftOut: RowProblem[]
  /** Rows that move money, though how much or when can't be read. */
  unread: RowProblem[]
}

/** As many as are brought in at once; the window would stand still over more. */
const mostLines = 20_000

const failed = (error: string): Parsed => ({
  ...{ rows: [], errors: [error], warnings: [], leftOut: [], unread: [] },
})

/** Who it was, then what for; some banks say one of them twice. */
function describe(...texts: string[]): string {
  const said: string[] = []
  for (const text of texts) {
    const words = text.toLowerCase()
    if (!words || said.some((each) => each.toLowerCase().includes(words))) continue
    said.splice(0, said.length, ...said.filter((each) => !words.includes(each.toLowerCase())), text)
  }
  return said.join(' · ')
}

/** The movements in a bank's file, from the cells of its sheet. */
export function parseBankStatementCsv(
  cells: readonly Cell[][],
  {
    headerRow = findHeaderRow(cells, statementFields),
    match,
    dayOrder,
    decimal,
    invert,
    currency,
  }: StatementReading = {},
): Parsed {
  if (cells.length - headerRow > mostLines + 1) {
    return failed('A statement has at most 20,000 lines. Split this file.')
  }
  if (!cells.some((row) => !isBlankRow(row))) return failed('File contains no data rows')
  const headers = cells[headerRow] ?? []
  let columns: Partial<ColumnMatch> = match ?? matchColumns(headers.map(textOf), statementFields)
  const has = (field: StatementField) => typeof columns[field] === 'number'
  // "Debit/Credit" says which way money went, or how much: here nothing else says how much.
  if (!has('amount') && !has('credit') && !has('debit') && has('txn_type')) {
    columns = { ...columns, amount: columns.txn_type!, txn_type: null }
  }
  if (!statementFields.some(({ key }) => has(key))) {
    return failed(
      'Could not detect a header row. Expected columns like Date, Description, Amount (or Credit/Debit).',
    )
  }
  if (!has('amount') && !has('credit') && !has('debit')) {
    return failed("No 'Amount' or 'Credit'/'Debit' column detected — cannot import.")
  }
  const warnings = has('date') ? [] : ["No 'Date' column detected — dates may be empty."]
  const header = (field: StatementField) => textOf(headers[columns[field] ?? -1])
  // A net or total amount has lost the fee already.
  const hasFees = has('fee') && !/\b(net|total)\b/i.test(header('amount'))

  const leftOut: RowProblem[] = []
  const unread: RowProblem[] = []
  // Some banks leave the headers out, and the first row is a movement already.
  const isHeaded = !normalizeImportDate(headers[columns.date ?? -1], dayOrder)
  const read = cells.flatMap((row, i) => {
    if (i < headerRow || (i === headerRow && isHeaded) || isBlankRow(row)) return []
    const cell = (field: StatementField) => row[columns[field] ?? -1]
    const money = (field: StatementField) => readAmount(cell(field), decimal)
    const date = normalizeImportDate(cell('date'), dayOrder)
    const moneyFields = (['amount', 'credit', 'debit'] as const).filter(has)
    // Beside a readable amount, what went in or out says nothing more.
    const unclear =
      typeof money('amount') === 'number'
        ? undefined
        : moneyFields.find((field) => money(field) === undefined)
    const tell = (list: RowProblem[], field: StatementField, reason: string) => {
      const label = statementFields.find(({ key }) => key === field)!.label
      list.push({ row: i + 1, field: label, text: textOf(cell(field)), reason })
      return []
    }
    if (unclear) return date ? tell(unread, unclear, 'Not a number') : []
    const [credit, debit] = [Math.abs(money('credit') ?? 0), Math.abs(money('debit') ?? 0)]
    const amount = money('amount') ?? undefined
    const value =
      amount === undefined ? credit || (debit ? -debit : undefined) : invert ? -amount : amount
    if (value === undefined) return []
    if (neverMoved.test(textOf(cell('state')))) {
      return tell(leftOut, 'state', 'This money didn’t move, or hasn’t yet')
    }
    const rowCurrency = currencyIn(cell('currency'), header('currency'))
    if (currency && rowCurrency && rowCurrency !== currency) {
      return tell(leftOut, 'currency', `Not in ${currency}, the currency of this account`)
    }
    if (!date && value !== 0) tell(unread, 'date', 'Not a date')
    // "500.00 Dr" says it beside the amount.
    const beside = /(?<!\p{L})(dr|cr|[hsdc])\.?$/iu.exec(textOf(cell('amount')))?.[1]
    const type =
      amount === undefined ? (credit ? 'credit' : 'debit') : (beside ?? textOf(cell('txn_type')))
    return [{ i, cell, date, value, type, money }]
  })
  const hasSigns = read.some(({ value }) => value < 0)
  const rows = read.map(({ i, cell, date, value, type, money }): StatementRow => {
    const text = (field: StatementField) => textOf(cell(field))
    return {
      row: i + 1,
      date,
      description: describe(text('payee'), text('description'), text('more')),
      amount: value,
      fee: hasFees ? Math.abs(money('fee') ?? 0) : 0,
      txn_type: directionOf(type, value, hasSigns),
      category: text('category'),
      reference: text('reference'),
      value_date: normalizeImportDate(cell('value_date'), dayOrder),
      balance: money('balance') ?? null,
    }
  })
  if (rows.length === 0 && unread.length === 0) {
    const error = leftOut.length
      ? `None of its ${leftOut.length} rows moved money of this account.`
      : 'No transaction rows found below the header.'
    return { ...failed(error), warnings, leftOut }
  }
  return { rows, errors: [], warnings, leftOut, unread }
}

/** A line as the database takes it. */
export interface StatementLine {
  date: Day
  description: string
  amount: number
  txn_type: 'debit' | 'credit'
  reference: string
  category: string
  value_date: Day | null
  balance: number | null
}

export interface BankStatement extends Parsed {
  metadata: StatementMetadata
  /** Those of the rows that have a day, in the order in which they happened. */
  lines: StatementLine[]
  /** Where the file's own balances don't follow from its amounts, the first one that doesn't. */
  disagreement?: BalanceCheck['first'] & {
    /** They follow with money in and out the other way round. */
    reversed: boolean
  }
  /** What the account held in the end, where every balance follows from the one before. */
  closingBalance?: number
}

type DatedRow = StatementRow & { date: Day }

const isOrdered = (rows: readonly DatedRow[]) =>
  rows.every(({ date }, i) => i === 0 || rows[i - 1]!.date <= date)

/** As lines, each fee behind what it was taken for: that is how the balance went down. */
const toLines = (rows: readonly DatedRow[], digits: number, withFees: boolean) =>
  rows.flatMap(({ row: _, fee, amount, ...line }): StatementLine[] => {
    const movement = {
      ...line,
      value_date: line.value_date || null,
      amount: roundTo(Math.abs(amount), digits),
    }
    if (!fee || !withFees) return [movement]
    const description = `Fee · ${line.description}`
    return [
      { ...movement, balance: null },
      { ...movement, description, amount: roundTo(fee, digits), txn_type: 'debit' },
    ]
  })

const turned = (line: StatementLine): StatementLine => ({
  ...line,
  txn_type: line.txn_type === 'credit' ? 'debit' : 'credit',
})
const owed = (line: StatementLine): StatementLine => ({
  ...line,
  balance: line.balance === null ? null : 0 - line.balance,
})

/** A whole statement: its lines in order, whose it is, and what the account held in the end. */
export function parseBankStatementFile(
  cells: readonly Cell[][],
  reading: StatementReading = {},
): BankStatement {
  const headerRow = reading.headerRow ?? findHeaderRow(cells, statementFields)
  const parsed = parseBankStatementCsv(cells, { ...reading, headerRow })
  const dated = parsed.rows.filter((row): row is DatedRow => row.date !== '')
  const digits = bookedDigits(reading.currency ?? 'USD')
  const backwards = dated.toReversed()
  // Many banks put the newest line on top.
  const orders = [dated, backwards].filter(isOrdered)
  const candidates = (orders.length ? orders : [dated.toSorted(byDay)]).flatMap((rows) => {
    const lines = toLines(rows, digits, true)
    return [
      lines,
      // Some amounts hold their fee already, and a card's balance may be what is owed.
      ...(rows.some(({ fee }) => fee) ? [toLines(rows, digits, false)] : []),
      ...(reading.invert ? [lines.map(owed)] : []),
    ]
  })
  const checked = candidates.map((lines) => ({ lines, ...followBalances(lines) }))
  const best = checked.reduce((a, b) => (b.wrong < a.wrong ? b : a))
  const { lines, compared, wrong, first, closing } = best
  return {
    ...parsed,
    metadata: readStatementMetadata(cells, headerRow, reading.match?.currency),
    lines,
    // In a file sorted by name or amount, balances say nothing about the line before.
    ...(first &&
      orders.length > 0 && {
        disagreement: { ...first, reversed: followBalances(lines.map(turned)).wrong === 0 },
      }),
    ...(compared > 0 && wrong === 0 && { closingBalance: closing }),
  }
}

const byDay = (a: DatedRow, b: DatedRow) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0)
