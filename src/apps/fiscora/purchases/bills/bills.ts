import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { bookedDigits } from '#lib/currency.ts'
import { addDays, daysBetween, localToday } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import { buildBillLinesFromPo } from '#lib/trade/purchaseOrders.ts'
import {
  type DocumentLine,
  type DocumentRow,
  documentOf,
  linesOfCopy,
  makeNextDocument,
  rateOfCopy,
  saveDocument,
} from '../../trade/documents.ts'

export type FinanceBill = DocumentRow<'bill'>

/** A draft like another bill, issued today. Where that one's due date has passed, it gets as many days to pay. */
export async function duplicateBill(companyId: string, id: string): Promise<FinanceBill> {
  const source = await queryClient.fetchQuery({ ...documentOf('bill', id), staleTime: 0 })
  if (!source) throw new Error('Bill not found')
  const { contact_id, currency, notes, terms, issue_date, due_date } = source.document
  const today = localToday()
  return saveDocument(
    companyId,
    'bill',
    {
      contact_id,
      currency,
      exchange_rate: await rateOfCopy(companyId, source.document),
      notes,
      terms,
      issue_date: today,
      due_date: due_date >= today ? due_date : addDays(today, daysBetween(issue_date, due_date)),
    },
    linesOfCopy(source.lines),
    { success: 'Bill created' },
  )
}

export const paymentsOfBill = (billId: string) =>
  tableQuery({
    key: ['fiscora-bill-payments', billId],
    tables: ['ledgra_bill_payments'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_bill_payments')
          .select('*, account:ledgra_accounts (name)')
          .eq('bill_id', billId)
          .order('payment_date')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

/** The orders that a bill can be for, the newest first. */
export const billableOrders = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-billable-orders', companyId],
    tables: ['ledgra_purchase_orders', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_purchase_orders')
          .select(
            'id, company_id, po_number, contact_id, currency, exchange_rate, contact:ledgra_contacts (name)',
          )
          .eq('company_id', companyId!)
          .not('status', 'in', '(draft,cancelled)')
          .order('created_at', { ascending: false })
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

/** The same for the screen of an order, which offers a bill while there is something to bill. */
export const unbilledLines = (orderId: string) =>
  tableQuery({
    key: ['fiscora-unbilled-lines', orderId],
    tables: ['ledgra_purchase_order_lines', 'ledgra_bill_lines', 'ledgra_bills'],
    read: () => outstandingLines(orderId, undefined),
  })

/** The next bill of an order: the first is linked to it, later ones bill what came since. */
export async function billOrder(order: DocumentRow<'purchase_order'>): Promise<FinanceBill> {
  const { id, company_id, contact_id, currency } = order
  if (!order.linked_bill_id) return makeNextDocument('purchase_order', id, 'bill', 'Bill created')
  const [lines, exchange_rate, vendor] = await Promise.all([
    outstandingLines(id, undefined),
    rateOfCopy(company_id, order),
    supabase.from('ledgra_contacts').select('payment_terms').eq('id', contact_id!).maybeSingle(),
  ])
  const today = localToday()
  return saveDocument(
    company_id,
    'bill',
    {
      contact_id,
      currency,
      exchange_rate,
      purchase_order_id: id,
      issue_date: today,
      due_date: addDays(today, dataOf(vendor)?.payment_terms ?? 30),
    },
    linesOfCopy(lines).map((line, at) => ({ ...line, po_line_id: lines[at]!.po_line_id })),
    { success: 'Bill created' },
  )
}

/**
 * What came of an order and isn't billed yet, as the lines of a bill. Services count as come, and for a bill that
 * is there before its goods, everything does.
 */
export async function outstandingLines(
  orderId: string,
  billId: string | undefined,
  isEarly = false,
): Promise<DocumentLine<'bill'>[]> {
  const lines =
    dataOf(
      await supabase
        .from('ledgra_purchase_order_lines')
        .select('*, item:ledgra_items (track_inventory), order:ledgra_purchase_orders (currency)')
        .eq('po_id', orderId)
        .order('position'),
    ) ?? []
  const billed =
    dataOf(
      await supabase
        .from('ledgra_bill_lines')
        .select(
          'po_line_id, quantity, bill_id, bill:ledgra_bills!inner (status), ordered:ledgra_purchase_order_lines!inner (po_id)',
        )
        .eq('ordered.po_id', orderId)
        .neq('bill.status', 'void'),
    ) ?? []
  const digits = bookedDigits(lines[0]?.order?.currency ?? 'USD')
  const open = buildBillLinesFromPo({
    digits,
    poLines: lines.map((line) => ({
      ...line,
      quantity_received: line.item?.track_inventory ? line.quantity_received : line.quantity,
    })),
    priorBillLines: billed.filter(({ bill_id }) => bill_id !== billId),
    capAtReceived: !isEarly,
  })
  return open.map((line, position) => {
    const { discount_percent, discount_amount, quantity, project_id, company_id } = lines.find(
      ({ id }) => id === line.po_line_id,
    )!
    return {
      ...line,
      id: crypto.randomUUID(),
      company_id,
      bill_id: billId ?? '',
      position,
      project_id,
      discount_percent,
      discount_amount: roundTo((discount_amount * line.quantity) / quantity, digits),
      goods_receipt_line_id: null,
      received_cost: null,
    }
  })
}
