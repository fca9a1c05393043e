import { bookedDigits } from '../currency.ts'
import type { Day } from '../day.ts'
import { roundTo } from '../number.ts'
import { type Cell, isBlankRow, textOf } from '../tables/cells.ts'
import type { DayOrder } from '../tables/dayText.ts'
import { type ColumnMatch, findHeaderRow, matchColumns, type TableField } from '../tables/fields.ts'
import type { DecimalMark } from '../tables/numberText.ts'
import { directionOf, normalizeImportDate, parseImportAmount } from './statementCells.ts'

/** What banks put into their files, under the names that they give it in the languages they write. */
export const statementFields = [
  {
    key: 'date',
    label: 'Date',
    required: true,
    headers: [
      ...['Transaction Date', 'Trans Date', 'Posting Date', 'Booking Date', 'Posted', 'Datum'],
      ...['Buchungstag', 'Buchungsdatum', 'Fecha', 'Data'],
    ],
  },
  {
    key: 'payee',
    label: 'Paid to or by',
    headers: [
      ...['Payee', 'Counterparty', 'Counterparty Name', 'Name', 'Merchant', 'Beneficiary'],
      ...['Beguenstigter/Zahlungspflichtiger', 'Begünstigter', 'Auftraggeber/Empfänger'],
      ...['Zahlungsempfänger', 'Empfänger', 'Contrepartie', 'Beneficiario', 'Naam tegenpartij'],
    ],
  },
  {
    key: 'description',
    label: 'Description',
    headers: [
      ...['Details', 'Narrative', 'Narration', 'Particulars', 'Memo', 'Verwendungszweck', 'Text'],
      ...['Beschreibung', 'Libellé', 'Concepto', 'Descripción', 'Descrizione', 'Descrição'],
      ...['Omschrijving', 'Mededelingen', 'Notes', 'Buchungstext'],
    ],
  },
  {
    key: 'amount',
    label: 'Amount',
    headers: [
      ...['Transaction Amount', 'Value', 'Betrag', 'Umsatz', 'Montant', 'Importe', 'Importo'],
      ...['Bedrag', 'Valor'],
    ],
  },
  {
    key: 'credit',
    label: 'Money in',
    headers: [
      ...['Credit', 'Credits', 'Credit Amount', 'Deposit', 'Deposits', 'Paid In', 'Haben'],
      ...['Gutschrift', 'Crédit', 'Haber', 'Abono', 'Avere', 'Entrate'],
    ],
  },
  {
    key: 'debit',
    label: 'Money out',
    headers: [
      ...['Debit', 'Debits', 'Debit Amount', 'Withdrawal', 'Withdrawals', 'Paid Out', 'Soll'],
      ...['Belastung', 'Lastschrift', 'Débit', 'Debe', 'Cargo', 'Dare', 'Uscite'],
    ],
  },
  {
    key: 'txn_type',
    label: 'Type',
    headers: [
      ...['Debit/Credit', 'Credit/Debit', 'Dr/Cr', 'CR/DR', 'Direction', 'Soll/Haben', 'Af Bij'],
      ...['Transaction Type', 'Txn Type', 'Umsatzart', 'Umsatztyp'],
    ],
  },
  {
    key: 'reference',
    label: 'Reference',
    headers: [
      ...['Ref', 'Ref No', 'Reference Number', 'Cheque No', 'Check Number', 'Transaction ID'],
      ...['Referenz', 'Kundenreferenz', 'Référence', 'Referencia'],
    ],
  },
  { key: 'category', label: 'Category', headers: ['Kategorie', 'Catégorie', 'Categoría'] },
  {
    key: 'balance',
    label: 'Balance',
    headers: [
      'Running Balance',
      'Closing Balance',
      'Balance After',
      'Saldo',
      'Solde',
      'Kontostand',
    ],
  },
  {
    key: 'value_date',
    label: 'Value date',
    headers: ['Val Date', 'Effective Date', 'Wertstellung', 'Valuta', 'Valutadatum'],
  },
] as const satisfies readonly TableField[]
export type StatementField = (typeof statementFields)[number]['key']

export interface StatementReading {
  /** The column of each field; found by the headers where none is given. */
  match?: Partial<ColumnMatch>
  headerRow?: number
  dayOrder?: DayOrder
  decimal?: DecimalMark
  /** For a bank that writes what came below 0. */
  invert?: boolean
}

/** One line of the file; everything is text, as a form would hold it. */
export interface StatementRow {
  /** As the file counts: its first row is 1. */
  row: number
  date: Day | ''
  description: string
  /** With its sign: money that went out is below 0. */
  amount: string
  txn_type: 'debit' | 'credit'
  category: string
  reference: string
  value_date: Day | ''
  balance: number | undefined
}

interface Parsed {
  rows: StatementRow[]
  errors: string[]
  warnings: string[]
}

/** As many as are brought in at once; the window would stand still over more. */
const mostLines = 20_000

const failed = (error: string): Parsed => ({ rows: [], errors: [error], warnings: [] })

/** Who it was, then what for; some banks say one of them twice. */
function describe(payee: string, text: string): string {
  const [who, what] = [payee.toLowerCase(), text.toLowerCase()]
  if (!who || what.includes(who)) return text
  return !what || who.includes(what) ? payee : `${payee} · ${text}`
}

/** The lines of a bank's file, from the cells of its sheet. */
export function parseBankStatementCsv(
  cells: readonly Cell[][],
  {
    headerRow = findHeaderRow(cells, statementFields),
    match,
    dayOrder,
    decimal,
    invert,
  }: StatementReading = {},
): Parsed {
  if (cells.length - headerRow > mostLines + 1) {
    return failed('A statement has at most 20,000 lines. Split this file.')
  }
  if (!cells.some((row) => !isBlankRow(row))) return failed('File contains no data rows')
  let columns: Partial<ColumnMatch> =
    match ?? matchColumns((cells[headerRow] ?? []).map(textOf), statementFields)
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

  // Some banks leave the headers out, and the first row is a movement already.
  const isHeaded = !normalizeImportDate(cells[headerRow]?.[columns.date ?? -1], dayOrder)
  const read = cells.flatMap((row, i) => {
    if (i < headerRow || (i === headerRow && isHeaded) || isBlankRow(row)) return []
    const cell = (field: StatementField) => row[columns[field] ?? -1]
    const money = (field: StatementField) => parseImportAmount(cell(field), decimal)
    const [credit, debit] = [Math.abs(money('credit') ?? 0), Math.abs(money('debit') ?? 0)]
    const amount = money('amount')
    const value =
      amount === undefined ? credit || (debit ? -debit : undefined) : invert ? -amount : amount
    if (value === undefined) return []
    // "500.00 Dr" says it beside the amount.
    const beside = /(?<!\p{L})(dr|cr)\.?$/iu.exec(textOf(cell('amount')))?.[1]
    const type =
      amount === undefined ? (credit ? 'credit' : 'debit') : (beside ?? textOf(cell('txn_type')))
    return [{ i, cell, value, type, balance: money('balance') }]
  })
  const hasSigns = read.some(({ value }) => value < 0)
  const rows = read.map(({ i, cell, value, type, balance }): StatementRow => {
    const txn_type = directionOf(type, value, hasSigns)
    return {
      row: i + 1,
      date: normalizeImportDate(cell('date'), dayOrder),
      description: describe(textOf(cell('payee')), textOf(cell('description'))),
      amount: String(value),
      txn_type,
      category: textOf(cell('category')),
      reference: textOf(cell('reference')),
      value_date: normalizeImportDate(cell('value_date'), dayOrder),
      balance,
    }
  })
  if (rows.length === 0)
    return { ...failed('No transaction rows found below the header.'), warnings }
  return { rows, errors: [], warnings }
}

export interface StatementMetadata {
  account_holder: string
  account_number: string
  currency: string
}

/** What follows the colon, or the cell of the name where there is none. */
const afterName = (text: string, cells: readonly string[]) => {
  const pieces = text.split(/:\s*/)
  return pieces.length > 1 ? pieces.slice(1).join(':').trim() : (cells[1] ?? '')
}

/** What the lines above the table say about the account. */
export function readStatementMetadata(heading: readonly Cell[][]): StatementMetadata {
  const metadata = { account_holder: '', account_number: '', currency: '' }
  for (const row of heading) {
    const filled = row.map(textOf).filter(Boolean)
    const text = filled.join(' ')
    const lower = text.toLowerCase()
    if (/account holder|account name|kontoinhaber/.test(lower)) {
      metadata.account_holder = afterName(text, filled)
    }
    if (/account number|account no|iban|kontonummer/.test(lower)) {
      metadata.account_number = afterName(text, filled)
    }
    const currency = /(?:currency|cur|währung)[:\s]+([a-z]{3})(?![a-z])/.exec(lower)?.[1]
    if (currency) metadata.currency = currency.toUpperCase()
  }
  return metadata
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
  /** Rows that move money on no day that could be read. */
  undated: StatementRow[]
  /** What the account held in the end, where every balance follows from the one before. */
  closingBalance?: number
}

/** A whole statement: its lines in order, whose it is, and what the account held in the end. */
export function parseBankStatementFile(
  cells: readonly Cell[][],
  reading: StatementReading = {},
  currency = 'USD',
): BankStatement {
  const headerRow = reading.headerRow ?? findHeaderRow(cells, statementFields)
  const parsed = parseBankStatementCsv(cells, { ...reading, headerRow })
  const dated = parsed.rows.filter(({ date }) => date)
  // Many banks put the newest line on top.
  if ((dated[0]?.date ?? '') > (dated.at(-1)?.date ?? '')) dated.reverse()
  const digits = bookedDigits(currency)
  const lines = dated.map(
    ({ date, description, amount, txn_type, reference, category, value_date, balance }) => ({
      date,
      description,
      amount: roundTo(Math.abs(Number(amount)), digits),
      txn_type,
      reference,
      category,
      value_date: value_date || null,
      balance: balance ?? null,
    }),
  )
  const agrees = lines.every(({ balance, amount, txn_type }, i) => {
    const before = i === 0 ? undefined : lines[i - 1]?.balance
    if (balance === null || before === null) return false
    const signed = txn_type === 'credit' ? amount : -amount
    return before === undefined || Math.abs(before + signed - balance) < 0.005
  })
  const closingBalance = lines.length > 1 && agrees ? lines.at(-1)?.balance : undefined
  return {
    ...parsed,
    metadata: readStatementMetadata(cells.slice(0, headerRow)),
    lines,
    undated: parsed.rows.filter(({ date, amount }) => !date && Number(amount) !== 0),
    ...(typeof closingBalance === 'number' && { closingBalance }),
  }
}
