import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { amountText } from '#lib/money.ts'
import { changeDocuments } from '../../trade/documents.ts'

export type VendorCredit = Row<'ledgra_vendor_credits'> & { contact_name: string | null }

export const vendorCredits = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-vendor-credits', companyId],
    tables: ['ledgra_vendor_credits', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: async (): Promise<VendorCredit[]> =>
      (
        await readAll((from, to) =>
          supabase
            .from('ledgra_vendor_credits')
            .select('*, contact:ledgra_contacts (name)')
            .eq('company_id', companyId!)
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, to),
        )
      ).map(({ contact, ...credit }) => ({ ...credit, contact_name: contact?.name ?? null })),
  })

export interface NewVendorCredit {
  contact_id: string | null
  credit_number?: string
  issue_date: string
  currency?: string
  exchange_rate?: number
  amount: number | string
  reason?: string
  notes?: string
}

/** Adds a credit and posts it: from then on it can be used. */
export const createVendorCredit = (
  companyId: string | null,
  { amount, currency, reason, notes, ...credit }: NewVendorCredit,
) =>
  changeDocuments(async () => {
    if (!companyId) throw new Error('Missing company')
    return callDatabase('ledgra_save_document', {
      p_company_id: companyId,
      p_kind: 'vendor_credit',
      p_document: {
        ...credit,
        amount: Number(amount),
        currency: currency || 'USD',
        reason: reason || null,
        notes: notes || null,
      },
      p_status: 'open',
    })
  }, 'Vendor credit created')

/** Uses a credit on one of its supplier's bills. */
export const applyVendorCredit = (
  credit: Pick<VendorCredit, 'id' | 'amount_remaining'>,
  use: { bill_id: string; amount: number; date?: Day },
) =>
  changeDocuments(async () => {
    const { amount } = use
    const remaining = credit.amount_remaining ?? 0
    if (!(amount > 0)) throw new Error('Amount must be greater than zero')
    // Fractions of a cent are what floating point leaves over.
    if (amount - remaining > 0.01 + 1e-6) {
      throw new Error(
        `Amount ($${amountText(amount)}) exceeds available credit ($${amountText(remaining)})`,
      )
    }
    return callDatabase('ledgra_use_credit', {
      p_kind: 'vendor_credit',
      p_id: credit.id,
      p_use: use as Json,
    })
  }, 'Credit applied')

export const voidVendorCredit = (id: string, details: { date?: Day } = {}) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_move_document', {
        p_kind: 'vendor_credit',
        p_id: id,
        p_status: 'void',
        p_details: details,
      }),
    'Vendor credit voided',
  )

/** The bills of a supplier that are still to be paid, the oldest first. */
export const openBillsOf = (companyId: string | null, contactId: string | null) =>
  tableQuery({
    key: ['fiscora-open-bills', companyId, contactId],
    tables: ['ledgra_bills'],
    enabled: companyId !== null && contactId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_bills')
          .select('id, bill_number, issue_date, amount_due, currency')
          .eq('company_id', companyId!)
          .eq('contact_id', contactId!)
          .in('status', ['awaiting_payment', 'partial'])
          .gt('amount_due', 0)
          .order('due_date')
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

/** On which bills a credit was used. */
export const usesOfVendorCredit = (creditId: string) =>
  tableQuery({
    key: ['fiscora-vendor-credit-uses', creditId],
    tables: ['ledgra_credit_uses'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_credit_uses')
          .select(
            'id, date, amount, journal_entry_id, bill:ledgra_bills (id, bill_number), bank:ledgra_bank_accounts (account_name)',
          )
          .eq('vendor_credit_id', creditId)
          .order('created_at')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })
