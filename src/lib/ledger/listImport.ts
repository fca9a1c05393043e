import type { Cell } from '#lib/tables/cells.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { readTags } from '../tagText.ts'
import { nameKey } from '../text.ts'
import { cellText, cellValue, parseMigrationDate } from './migration/values.ts'

/** The first sheet of a file: its column titles, and each later row by them. */
export interface ImportSheet {
  headers: string[]
  data: Record<string, string>[]
}

/** What a mapping makes of a file. Any error blocks the import. */
export interface ImportOutcome<Row> {
  rows: Row[]
  errors: string[]
  warnings: string[]
  headers: string[]
}

/** Days are written as "2026-12-31", however the file shows them, where they can be read. */
export function toImportSheet(
  rows: readonly Cell[][],
  { dayOrder }: Pick<Conventions, 'dayOrder'>,
): ImportSheet {
  const [first, ...others] = rows
  if (!first || others.length === 0) return { headers: [], data: [] }
  const headers = first.map(cellText)
  const order = dayOrder === 'month-first' ? 'mdy' : 'dmy'
  const isDay = headers.map((header) => /date|^due$/i.test(header))
  const data = others.map((row) =>
    Object.fromEntries(
      headers.map((header, column) => {
        const text = cellText(row[column])
        const day = isDay[column] && parseMigrationDate(cellValue(row[column]), order)
        return [header, day || text]
      }),
    ),
  )
  return { headers, data }
}

/** The first of these columns that has a value. Letter case doesn't count. */
export function pickImportValue(
  record: Readonly<Record<string, string>>,
  titles: readonly string[],
): string {
  const values = new Map(Object.entries(record).map(([title, text]) => [title.toLowerCase(), text]))
  for (const title of titles) {
    const text = values.get(title.toLowerCase())
    if (text) return text
  }
  return ''
}

export interface ContactImportRow {
  name: string
  email: string
  phone: string
  company_name: string
  tax_id: string
  contact_type: string
  payment_terms: number | null
  currency: string
  notes: string
  tags: string[]
}

/** Whoever pays at once has 0 days. */
function daysIn(text: string): number | null {
  const days = Number.parseInt(text, 10)
  return Number.isNaN(days) ? null : days
}

export function mapContacts({ headers, data }: ImportSheet): ImportOutcome<ContactImportRow> {
  const errors: string[] = []
  const rows = data.flatMap((record, index): ContactImportRow[] => {
    const pick = (...titles: string[]) => pickImportValue(record, titles)
    const name = pick('Name', 'Contact Name', 'Full Name', 'Customer Name', 'Vendor Name')
    if (!name) {
      errors.push(`Row ${index + 2}: Missing required "Name" field`)
      return []
    }
    return [
      {
        name,
        email: pick('Email', 'E-mail', 'Email Address'),
        phone: pick('Phone', 'Phone Number', 'Tel', 'Telephone'),
        company_name: pick('Company', 'Company Name', 'Organization'),
        tax_id: pick('Tax ID', 'Tax Number', 'VAT', 'VAT Number', 'EIN'),
        contact_type: pick('Type', 'Contact Type').toLowerCase(),
        payment_terms: daysIn(pick('Payment Terms', 'Terms', 'Net Days')),
        currency: pick('Currency', 'Cur'),
        notes: pick('Notes', 'Note', 'Comments'),
        tags: readTags(pick('Tags', 'Labels')),
      },
    ]
  })
  if (rows.length === 0 && errors.length === 0) errors.push('No data rows found in file')
  return { rows, errors, warnings: [], headers }
}

interface DocumentImportRow {
  status: string
  issue_date: string
  due_date: string
  currency: string
  notes: string
}
export interface InvoiceImportRow extends DocumentImportRow {
  invoice_number: string
}
export interface BillImportRow extends DocumentImportRow {
  bill_number: string
}

/** What both kinds of documents share, or what is wrong with their dates. */
function mapDocument(
  record: Record<string, string>,
  label: string,
  ownDate: string,
  usualCurrency: string,
): DocumentImportRow | string {
  const pick = (...titles: string[]) => pickImportValue(record, titles)
  const issued = pick('Issue Date', 'Date', ownDate)
  const due = pick('Due Date', 'Payment Date', 'Due')
  for (const [day, title] of [
    [issued, 'Issue Date'],
    [due, 'Due Date'],
  ]) {
    if (!day) return `${label}: Missing "${title}"`
    if (!/^\d{4}-\d\d-\d\d$/.test(day)) return `${label}: "${day}" in "${title}" is no date`
  }
  return {
    status: pick('Status') || 'draft',
    issue_date: issued,
    due_date: due,
    currency: pick('Currency', 'Cur') || usualCurrency,
    notes: pick('Notes', 'Note', 'Memo'),
  }
}

const headerOnly = (kind: 'invoices' | 'bills', rows: readonly unknown[]) =>
  rows.length > 0 ? [`Imported ${kind} are header-only (draft). Add line items manually.`] : []

export function mapInvoices(
  { headers, data }: ImportSheet,
  usualCurrency = 'USD',
): ImportOutcome<InvoiceImportRow> {
  const errors: string[] = []
  const titles = ['Invoice #', 'Invoice Number', 'Invoice No', 'Number', 'Inv #']
  const rows = data.flatMap((record, index): InvoiceImportRow[] => {
    const label = `Row ${index + 2}`
    const invoice_number = pickImportValue(record, titles)
    const document = invoice_number
      ? mapDocument(record, label, 'Invoice Date', usualCurrency)
      : `${label}: Missing "Invoice #"`
    if (typeof document !== 'string') return [{ invoice_number, ...document }]
    errors.push(document)
    return []
  })
  return { rows, errors, warnings: headerOnly('invoices', rows), headers }
}

export function mapBills(
  { headers, data }: ImportSheet,
  usualCurrency = 'USD',
): ImportOutcome<BillImportRow> {
  const errors: string[] = []
  const titles = ['Bill #', 'Bill Number', 'Bill No', 'Number', 'Reference']
  const rows = data.flatMap((record, index): BillImportRow[] => {
    const document = mapDocument(record, `Row ${index + 2}`, 'Bill Date', usualCurrency)
    if (typeof document === 'string') {
      errors.push(document)
      return []
    }
    const bill_number =
      pickImportValue(record, titles) || `BILL-${String(index + 1).padStart(4, '0')}`
    return [{ bill_number, ...document }]
  })
  return { rows, errors, warnings: headerOnly('bills', rows), headers }
}

export type ContactType = 'customer' | 'vendor' | 'both'
const typeOf = (text: string, usual: ContactType): ContactType => {
  if (/both|customer.*(vendor|supplier)/.test(text)) return 'both'
  if (/vendor|supplier/.test(text)) return 'vendor'
  return /customer|client/.test(text) ? 'customer' : usual
}

/** The contacts of a file that are new to a list, each name once: the same file adds nobody twice. */
export function newContacts(
  rows: readonly ContactImportRow[],
  known: readonly { name: string }[],
  usual: ContactType,
) {
  const names = new Set(known.map(({ name }) => nameKey(name)))
  return rows.flatMap(({ contact_type, payment_terms: days, currency, ...row }) => {
    const key = nameKey(row.name)
    if (names.has(key)) return []
    names.add(key)
    const code = currency.trim().toUpperCase()
    return [
      {
        ...row,
        contact_type: typeOf(contact_type, usual),
        payment_terms: days !== null && days >= 0 && days <= 365 ? days : null,
        currency: /^[A-Z]{3}$/.test(code) ? code : null,
      },
    ]
  })
}
