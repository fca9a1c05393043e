import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { bookedDigits } from '#lib/currency.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { roundTo } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { changeFulfilment } from '../packages/packages.ts'

export type SalesReturn = Row<'ledgra_sales_returns'> & {
  contact: { name: string } | null
  invoice: { invoice_number: string } | null
}

export function useSalesReturns() {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery<SalesReturn[]>({
      key: ['fiscora', 'sales-returns', companyId],
      tables: ['ledgra_sales_returns', 'ledgra_contacts'],
      enabled: companyId !== null,
      read: async (signal) =>
        dataOf(
          await supabase
            .from('ledgra_sales_returns')
            .select('*, contact:ledgra_contacts (name), invoice:ledgra_invoices (invoice_number)')
            .eq('company_id', companyId!)
            .order('created_at', { ascending: false })
            .limit(500)
            .abortSignal(signal),
        ) as unknown as SalesReturn[],
    }),
  )
}

/** What customers were billed, from which they may send something back. */
export function useReturnableInvoices() {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery({
      key: ['fiscora', 'returnable-invoices', companyId],
      tables: ['ledgra_invoices', 'ledgra_contacts'],
      enabled: companyId !== null,
      read: async (signal) =>
        dataOf(
          await supabase
            .from('ledgra_invoices')
            .select(
              'id, invoice_number, issue_date, contact_id, currency, exchange_rate, contact:ledgra_contacts (name)',
            )
            .eq('company_id', companyId!)
            .in('status', ['sent', 'viewed', 'partial', 'paid'])
            .order('created_at', { ascending: false })
            .limit(500)
            .abortSignal(signal),
        ) ?? [],
    }),
  )
}

/** How much of each line of an invoice came back already. */
export const returnedOf = (invoiceId: string | null) =>
  tableQuery({
    key: ['fiscora', 'returned-quantities', invoiceId],
    tables: ['ledgra_sales_returns'],
    enabled: invoiceId !== null,
    read: async () => {
      const lines = await callDatabase('ledgra_returned_quantities', { p_invoice_id: invoiceId! })
      return new Map(lines.map(({ line_id, quantity }) => [line_id, quantity]))
    },
  })

interface ReturnedLine {
  /** How much of the line came back before. */
  before: number
  currency: string
  line: Pick<
    Row<'ledgra_invoice_lines'>,
    'id' | 'item_id' | 'description' | 'quantity' | 'amount' | 'tax_amount'
  >
  quantity: number
  restock: boolean
  condition: string
}

/**
 * Returned goods are worth what was paid for them, discounts taken off: their share of the line's amount, so that
 * all of them come to all of it. A price for each, rounded, would lose a lot on thousands of bolts.
 */
export function toReturnLine({
  line,
  before,
  quantity,
  currency,
  restock,
  condition,
}: ReturnedLine) {
  const shareOf = (returned: number) =>
    roundTo((line.amount * returned) / line.quantity, bookedDigits(currency))
  const share = shareOf(before + quantity) - shareOf(before)
  return {
    original_invoice_line_id: line.id,
    item_id: line.item_id,
    description: line.description,
    quantity,
    unit_price: line.quantity ? roundTo(share / quantity, 10) : 0,
    tax_amount: line.quantity ? roundTo((quantity * line.tax_amount) / line.quantity, 4) : 0,
    restock,
    condition,
  }
}

export const createSalesReturn = (
  companyId: string,
  header: Record<string, Json>,
  lines: ReturnType<typeof toReturnLine>[],
) =>
  changeFulfilment(
    () =>
      callDatabase('ledgra_save_document', {
        p_company_id: companyId,
        p_kind: 'sales_return',
        p_document: header,
        p_lines: lines,
      }),
    'RMA created',
  )

export const advanceSalesReturn = (
  { id, refund_method }: SalesReturn,
  status: 'received' | 'refunded' | 'cancelled',
  details: Record<string, Json> = {},
) =>
  changeFulfilment(
    () =>
      callDatabase('ledgra_move_document', {
        p_kind: 'sales_return',
        p_id: id,
        p_status: status,
        p_details: details,
      }),
    status === 'refunded' && refund_method === 'credit_note'
      ? 'Refund posted (credit note drafted)'
      : `Status → ${status}`,
  )

/** The entry by which the money went back; none where a credit note was written. */
export const refundEntryOf = async ({ id }: SalesReturn): Promise<string | undefined> =>
  dataOf(
    await supabase
      .from('ledgra_journal_entries')
      .select('id')
      .match({ source_type: 'sales_return', source_id: id, source_step: 'refunded' })
      .is('reversal_id', null)
      .maybeSingle(),
  )?.id

/** The refund's entry is reversed, or the credit note that it drafted is thrown away. */
export const takeBackRefund = ({ id }: SalesReturn, { date }: { date?: Day }) =>
  changeFulfilment(
    () =>
      callDatabase('ledgra_take_back_refund', { p_return_id: id, ...(date && { p_date: date }) }),
    'Refund taken back',
  )
