import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { WorkbookSpec } from '#lib/reports/workbook.ts'
import { capitalize } from '#lib/text.ts'

/** The latest so many are listed. */
export const listedPayments = 1000

const readPayments = async (companyId: string, signal: AbortSignal) =>
  (
    dataOf(
      await supabase
        .from('ledgra_invoice_payments')
        .select(
          '*, account:ledgra_accounts (name), invoice:ledgra_invoices!inner (invoice_number, currency, contact:ledgra_contacts (name))',
        )
        .eq('company_id', companyId)
        .order('payment_date', { ascending: false })
        .order('id')
        .limit(listedPayments)
        .abortSignal(signal),
    ) ?? []
  ).map(({ account, invoice, ...payment }) => ({
    ...payment,
    account_name: account?.name,
    invoice_number: invoice.invoice_number,
    currency: invoice.currency.toUpperCase(),
    contact_name: invoice.contact?.name,
  }))
export type ReceivedPayment = Awaited<ReturnType<typeof readPayments>>[number]

export const paymentsReceived = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-payments-received', companyId],
    tables: ['ledgra_invoice_payments', 'ledgra_invoices', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: (signal) => readPayments(companyId!, signal),
  })

export interface PaymentStat {
  currency: string
  method: string
  count: number
  total: number
  last30: number
}

export const paymentStats = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-payments-received', companyId, 'stats'],
    tables: ['ledgra_invoice_payments'],
    enabled: companyId !== null,
    read: async () =>
      (await callDatabase('ledgra_payment_stats', {
        p_company_id: companyId!,
      })) as unknown as PaymentStat[],
  })

export const methodLabel = (method: string | null | undefined): string =>
  method ? capitalize(method.replaceAll('_', ' ')) : '-'

/** The payments that are shown, as a workbook. Different currencies are never added. */
export function paymentsWorkbook(
  payments: readonly ReceivedPayment[],
  { method, company, currency }: { method?: string; company: string; currency: string },
): WorkbookSpec {
  const isMixed = new Set(payments.map((payment) => payment.currency)).size > 1
  return {
    filename: 'payments-received',
    title: 'Payments Received',
    company,
    ...(method && { subtitle: `Method: ${methodLabel(method)}` }),
    currency: payments[0]?.currency ?? currency,
    sheets: [
      {
        name: 'Payments Received',
        columns: [
          { header: 'Date', kind: 'date' },
          { header: 'Invoice' },
          { header: 'Customer' },
          { header: 'Method' },
          { header: 'Reference' },
          { header: 'Account' },
          { header: 'Currency', width: 10 },
          { header: 'Amount', kind: isMixed ? 'number' : 'money' },
        ],
        rows: [
          ...payments.map((payment) => ({
            kind: 'data' as const,
            cells: [
              payment.payment_date,
              payment.invoice_number,
              payment.contact_name ?? '-',
              methodLabel(payment.payment_method),
              payment.reference ?? '-',
              payment.account_name ?? '-',
              payment.currency,
              payment.amount,
            ],
          })),
          ...(isMixed ? [] : [{ kind: 'total' as const, cells: ['Total'], autoSum: true }]),
        ],
        ...(isMixed && { note: 'Amounts are in mixed currencies; no total shown.' }),
      },
    ],
  }
}
