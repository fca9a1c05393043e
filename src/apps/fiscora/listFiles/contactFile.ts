import { writeCsv } from '#lib/csv.ts'
import type { ColumnSpec } from '#lib/reports/workbook.ts'
import { writeTags } from '#lib/tagText.ts'
import type { FinanceContact } from '../trade/ContactPicker.tsx'

type ContactRow = Pick<
  FinanceContact,
  | 'name'
  | 'company_name'
  | 'email'
  | 'phone'
  | 'tax_id'
  | 'contact_type'
  | 'payment_terms'
  | 'currency'
  | 'tags'
  | 'notes'
>

/** Under the titles by which an import finds them again. */
export const contactColumns: ColumnSpec[] = [
  { header: 'Name', width: 32 },
  { header: 'Company', width: 28 },
  { header: 'Email', width: 30 },
  { header: 'Phone', width: 18 },
  { header: 'Tax ID', width: 18 },
  { header: 'Type', width: 12 },
  { header: 'Payment Terms', kind: 'qty', width: 15 },
  { header: 'Currency', width: 10 },
  { header: 'Tags', width: 20 },
  { header: 'Notes', width: 36 },
]

export const contactCells = (row: ContactRow) => [
  row.name,
  row.company_name,
  row.email,
  row.phone,
  row.tax_id,
  row.contact_type,
  row.payment_terms,
  row.currency,
  writeTags(row.tags ?? []),
  row.notes,
]

export const contactsCsv = (contacts: readonly ContactRow[]): string =>
  writeCsv([contactColumns.map(({ header }) => header), ...contacts.map(contactCells)], {
    byteOrderMark: true,
  })
