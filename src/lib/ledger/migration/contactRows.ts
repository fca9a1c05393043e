import { nameKey } from '#lib/text.ts'
import type { ContactRecord, ContactType } from './records.ts'
import { type ParseOutcome, type SheetTable, sheetRows } from './sheetTable.ts'
import { parseMigrationBoolean, parseMigrationNumber } from './values.ts'

export const contactColumns = {
  name: [
    'display name',
    'contact name',
    'name',
    'customer name',
    'vendor name',
    'supplier name',
    'client name',
    'full name',
    'contact',
    'customer',
    'vendor',
    'supplier',
    'contactname',
  ],
  company: ['company name', 'company', 'organization', 'organisation'],
  email: ['email', 'email address', 'e-mail', 'emailaddress', 'primary email'],
  phone: ['phone', 'phone number', 'phone no', 'work phone', 'mobile', 'mobile phone', 'telephone'],
  taxId: [
    'tax id',
    'tax number',
    'vat number',
    'tax registration number',
    'abn',
    'ein',
    'trn',
    'gst identification number (gstin)',
    'tax reg no',
  ],
  terms: ['payment terms', 'terms', 'net days', 'due days'],
  currency: ['currency', 'currency code'],
  notes: ['notes', 'note', 'remarks', 'comments'],
  type: ['contact type', 'type', 'customer or supplier'],
  isCustomer: ['is customer', 'customer?'],
  isVendor: ['is vendor', 'is supplier', 'vendor?', 'supplier?'],
  status: ['status', 'contact status', 'active'],
} as const

const customerWords = /customer|client|debtor/
const vendorWords = /vendor|supplier|creditor/

/** What a text says of someone's part in the business. */
function typeIn(text: string): ContactType | undefined {
  const [buys, sells] = [customerWords.test(text), vendorWords.test(text)]
  return buys && sells ? 'both' : buys ? 'customer' : sells ? 'vendor' : undefined
}

export const currencyIn = (text: string): string | null => {
  const code = text.toUpperCase()
  return /^[A-Z]{3}$/.test(code) ? code : null
}

export const isGone = (status: string): boolean =>
  ['archived', 'deleted'].includes(status.toLowerCase()) || parseMigrationBoolean(status) === false

function termsIn(text: string): number | null {
  const days = parseMigrationNumber(text.replace(/net/i, ''))
  return days !== null && days >= 0 && days <= 365 ? Math.round(days) : null
}

export function parseContactRows(table: SheetTable): ParseOutcome<ContactRecord> {
  const names = `${table.fileName} ${table.sheetName}`.toLowerCase()
  const hint = customerWords.test(names) ? 'customer' : vendorWords.test(names) ? 'vendor' : null
  const rows: ContactRecord[] = []
  const warnings: string[] = []
  const taken = new Set<string>()
  for (const row of sheetRows(table, contactColumns)) {
    const name = row.text('name') || row.text('company')
    if (!name) {
      warnings.push(`${row.label}: skipped contact with no name`)
      continue
    }
    if (isGone(row.text('status')) || taken.has(nameKey(name))) continue
    taken.add(nameKey(name))
    const buys = parseMigrationBoolean(row.text('isCustomer'))
    const sells = parseMigrationBoolean(row.text('isVendor'))
    const marked = buys && sells ? 'both' : buys ? 'customer' : sells ? 'vendor' : null
    rows.push({
      name,
      contact_type: typeIn(row.text('type').toLowerCase()) ?? marked ?? hint ?? 'customer',
      email: row.text('email').toLowerCase() || null,
      phone: row.text('phone') || null,
      company_name: row.text('company') || null,
      tax_id: row.text('taxId') || null,
      payment_terms: termsIn(row.text('terms')),
      currency: currencyIn(row.text('currency')),
      notes: row.text('notes') || null,
    })
  }
  return {
    rows,
    warnings,
    errors: rows.length ? [] : [`${table.sheetName}: no contact rows found`],
  }
}
