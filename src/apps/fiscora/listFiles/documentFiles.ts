import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { sheetFromRows } from '#lib/reports/workbook.ts'
import { plural } from '#lib/text.ts'
import { exportWorkbook } from '../reports/kit/exportWorkbook.ts'
import type { Listed } from '../trade/documents.ts'

type Kind = 'invoice' | 'bill'
type Document = Listed<Kind>
type Value = string | number | null

interface ExportOptions {
  company?: string | null
  currency: string
}

/** The columns of an exported list. Amounts are in the document's own currency. */
const columnsOf = (
  kind: Kind,
): { header: string; value: (row: Document) => Value; is?: 'date' | 'money' }[] => [
  {
    header: kind === 'invoice' ? 'Invoice #' : 'Bill #',
    value: (row) => ('invoice_number' in row ? row.invoice_number : row.bill_number),
  },
  { header: kind === 'invoice' ? 'Customer' : 'Vendor', value: (row) => row.contact_name },
  { header: 'Issue Date', value: (row) => row.issue_date, is: 'date' },
  { header: 'Due Date', value: (row) => row.due_date, is: 'date' },
  { header: 'Status', value: (row) => row.status },
  { header: 'Currency', value: (row) => row.currency },
  { header: 'Subtotal', value: (row) => row.subtotal, is: 'money' },
  { header: 'Tax', value: (row) => row.tax_total, is: 'money' },
  { header: 'Total', value: (row) => row.total, is: 'money' },
  { header: 'Paid', value: (row) => row.amount_paid, is: 'money' },
  { header: 'Balance Due', value: (row) => row.amount_due, is: 'money' },
  { header: 'Notes', value: (row) => row.notes },
]

/** As a spreadsheet takes it, and as the same list can be read in again. */
export function exportDocumentsCsv(kind: Kind, documents: readonly Document[], filename: string) {
  const columns = columnsOf(kind)
  const rows = documents.map((row) => columns.map(({ value }) => value(row)))
  const text = writeCsv([columns.map(({ header }) => header), ...rows], { byteOrderMark: true })
  saveTextFile(`${filename}.csv`, text)
}

function exportDocuments(
  kind: Kind,
  documents: readonly Document[],
  filename: string,
  options: ExportOptions,
) {
  const title = kind === 'invoice' ? 'Invoices' : 'Bills'
  const columns = columnsOf(kind)
  return exportWorkbook({
    filename,
    title,
    subtitle: plural(documents.length, kind),
    ...options,
    sheets: [
      sheetFromRows(
        title,
        columns.map(({ header, is }) => ({ header, ...(is && { kind: is }) })),
        documents.map((row) => columns.map(({ value }) => value(row))),
        {
          // Different currencies are never added.
          totalRow: new Set(documents.map((row) => row.currency)).size === 1,
          note: "Money columns are shown in the workbook base currency format; each row's Currency column reflects the document currency.",
        },
      ),
    ],
  })
}

export const exportInvoicesWorkbook = (
  invoices: readonly Listed<'invoice'>[],
  filename: string,
  options: ExportOptions,
) => exportDocuments('invoice', invoices, filename, options)

export const exportBillsWorkbook = (
  bills: readonly Listed<'bill'>[],
  filename: string,
  options: ExportOptions,
) => exportDocuments('bill', bills, filename, options)
