import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeCsv } from '#lib/csv.ts'
import { roundTo, sum } from '#lib/number.ts'
import { writeWorkbook } from '#lib/tables/writeWorkbook.ts'
import { plural } from '#lib/text.ts'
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
): { header: string; value: (row: Document) => Value; is?: 'day' | 'money' }[] => [
  {
    header: kind === 'invoice' ? 'Invoice #' : 'Bill #',
    value: (row) => ('invoice_number' in row ? row.invoice_number : row.bill_number),
  },
  { header: kind === 'invoice' ? 'Customer' : 'Vendor', value: (row) => row.contact_name },
  { header: 'Issue Date', value: (row) => row.issue_date, is: 'day' },
  { header: 'Due Date', value: (row) => row.due_date, is: 'day' },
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

async function exportDocuments(
  kind: Kind,
  documents: readonly Document[],
  filename: string,
  { company, currency }: ExportOptions,
) {
  const title = kind === 'invoice' ? 'Invoices' : 'Bills'
  const columns = columnsOf(kind)
  const rows: Value[][] = documents.map((row) => columns.map(({ value }) => value(row)))
  // Different currencies are never added.
  if (new Set(documents.map((row) => row.currency)).size === 1) {
    rows.push(
      columns.map(({ is }, at) =>
        is === 'money'
          ? roundTo(sum(rows.map((cells) => Number(cells[at]))), 3)
          : at
            ? null
            : 'Total',
      ),
    )
  }
  const file = await writeWorkbook([
    {
      name: title,
      above: [
        title,
        ...(company ? [company] : []),
        plural(documents.length, kind),
        "Money columns are shown in the workbook base currency format; each row's Currency column reflects the document currency.",
      ],
      columns: columns.map(({ header, is }, at) => ({
        header,
        value: (cells: unknown) => (cells as Value[])[at],
        ...(is === 'day' && { kind: 'day' as const }),
        ...(is === 'money' && { format: /JPY|KRW|VND/.test(currency) ? '#,##0' : '#,##0.00' }),
      })),
      rows,
    },
  ])
  saveFile(`${filename}.xlsx`, file)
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
