import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { addDays, type Day, daysBetween, localToday } from '#lib/day.ts'
import {
  type DocumentRow,
  documentOf,
  linesOfCopy,
  moveDocument,
  rateOfCopy,
  saveDocument,
} from '../../trade/documents.ts'

export type FinanceInvoice = DocumentRow<'invoice'>

/** A status is also what posts an invoice, or settles it: see `ledgra_move_document`. */
export const updateInvoiceStatus = (id: string, status: string, details: { date?: Day } = {}) =>
  moveDocument('invoice', id, status, { details, success: `Invoice marked as ${status}` })

/** A draft like another invoice, issued today with the same days to pay. */
export async function duplicateInvoice(companyId: string, id: string): Promise<FinanceInvoice> {
  const source = await queryClient.fetchQuery({ ...documentOf('invoice', id), staleTime: 0 })
  if (!source) throw new Error('Source invoice not found')
  const { contact_id, currency, notes, terms, salesperson_id, ...old } = source.document
  const today = localToday()
  return saveDocument(
    companyId,
    'invoice',
    {
      contact_id,
      currency,
      exchange_rate: await rateOfCopy(companyId, source.document),
      notes,
      terms,
      salesperson_id,
      issue_date: today,
      due_date: addDays(today, Math.max(daysBetween(old.issue_date, old.due_date), 0)),
    },
    linesOfCopy(source.lines),
    { success: 'Invoice created' },
  )
}

export const paymentsOf = (invoiceId: string) =>
  tableQuery({
    key: ['fiscora-invoice-payments', invoiceId],
    tables: ['ledgra_invoice_payments'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_invoice_payments')
          .select('*, account:ledgra_accounts (name)')
          .eq('invoice_id', invoiceId)
          .order('payment_date')
          .order('id')
          .abortSignal(signal),
      ),
  })
