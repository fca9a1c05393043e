/*
 * Builds the table columns shared by the invoice and bill lists. `whose` picks the number field,
 * the contact's heading and the status width, while the rows supply the rest. The columns are
 * memoized, so they are rebuilt only when the formats, the column kit or the arguments change.
 */
import { useMemo } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Column } from '#core/ui/DataTable.tsx'
import { utcToday } from '#lib/day.ts'
import { shownInvoiceStatus } from '#lib/trade/invoiceStatus.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useFinanceColumns } from '../kit/useFinanceColumns.tsx'
import { DocumentStatus } from './DocumentStatus.tsx'
import type { Listed } from './documents.ts'

type Owed = Listed<'invoice'> | Listed<'bill'>

/**
 * The field present on the row decides, as an invoice has no `bill_number`.
 */
const numberOf = (row: Owed) => ('invoice_number' in row ? row.invoice_number : row.bill_number)

/** What the lists of invoices and bills show, by the fields that sort them; `blank` stands for nobody. */
export function useOwedColumns(whose: 'Customer' | 'Vendor', blank?: string) {
  const { money } = useFinanceFormats()
  const column = useFinanceColumns()
  return useMemo<Column<Owed>[]>(() => {
    // Read once per build, so that sorting and display judge every row by the same day.
    const today = utcToday()
    return [
      column.text(whose === 'Vendor' ? 'bill_number' : 'invoice_number', 'Number', 130, numberOf),
      column.text('contact_name', whose, undefined, (row) => row.contact_name, {
        minWidth: 160,
        blank,
      }),
      column.day('issue_date', 'Issued', 120, (row) => row.issue_date, { spare: 1 }),
      column.day('due_date', 'Due', 120, (row) => row.due_date, { spare: 2 }),
      {
        id: 'status',
        header: 'Status',
        width: whose === 'Vendor' ? 150 : 110,
        // Sorts by the status as shown on that day.
        sort: (row) => shownInvoiceStatus(row, today),
        cell: (row) => <DocumentStatus status={shownInvoiceStatus(row, today)} />,
      },
      column.money('total', 'Total', 130, (row) => row.total, { spare: 3 }),
      column.money('amount_paid', 'Paid', 130, (row) => row.amount_paid || null, { hidden: true }),
      column.money('amount_due', 'Balance due', 130, (row) => row.amount_due, {
        // A missing amount is shown as 0, and both are muted.
        cell: ({ amount_due, currency }) => (
          <span className={cn(amount_due ? 'font-medium' : 'text-muted-foreground')}>
            {money(amount_due ?? 0, currency)}
          </span>
        ),
      }),
    ]
  }, [column, money, whose, blank])
}
