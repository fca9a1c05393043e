import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { smallestAmount } from '#lib/currency.ts'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { changeDocuments } from '../../trade/documents.ts'

export type CreditKind = 'credit_note' | 'retainer'

/** What a customer has with us, from a credit note or an advance, whichever it is. */
export interface Credit {
  kind: CreditKind
  id: string
  number: string
  contact_id: string | null
  status: string
  currency: string
  issue_date: Day
  amount_remaining: number
  journal_entry_id: string | null
}

/** The smallest amount doesn't count: it is what rounding leaves. */
export const isAvailable = ({ status, amount_remaining, currency }: Credit) =>
  status === 'open' && amount_remaining > smallestAmount(currency)

/** A credit can be used on a document once both exist. */
export const dayOfUse = (credit: { issue_date: Day }, paper?: { issue_date: Day }): Day =>
  paper && paper.issue_date > credit.issue_date ? paper.issue_date : credit.issue_date

/** What a vendor owes back is a credit as well. */
export type RefundedCredit = Omit<Credit, 'kind'> & { kind: CreditKind | 'vendor_credit' }

const use = (credit: RefundedCredit, entry: object, success: string) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_use_credit', {
        p_kind: credit.kind,
        p_id: credit.id,
        p_use: entry as Json,
      }),
    success,
  )

export const applyCredit = (
  credit: Credit,
  entry: { invoice_id: string; amount: number; date?: Day },
) => use(credit, entry, 'Credit applied to invoice')

export const refundCredit = (
  credit: RefundedCredit,
  entry: { bank_account_id: string; amount: number; date?: Day; reference?: string },
) => use(credit, entry, 'Refund recorded')

export const moveCredit = (
  { kind, id }: Pick<Credit, 'kind' | 'id'>,
  status: string,
  success: string,
  details: { date?: Day } = {},
) =>
  changeDocuments(
    () =>
      callDatabase('ledgra_move_document', {
        p_kind: kind,
        p_id: id,
        p_status: status,
        p_details: details,
      }),
    success,
  )

/** The invoices of a customer that are still to be paid, the oldest first. */
export const openInvoicesOf = (companyId: string | null, contactId: string | null) =>
  tableQuery({
    key: ['fiscora-invoices-min', companyId, contactId],
    tables: ['ledgra_invoices'],
    enabled: companyId !== null && contactId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_invoices')
          .select('id, invoice_number, issue_date, amount_due, currency, exchange_rate, due_date')
          .eq('company_id', companyId!)
          .eq('contact_id', contactId!)
          .in('status', ['sent', 'viewed', 'partial'])
          .gt('amount_due', 0)
          .order('due_date')
          .order('id')
          .limit(500)
          .abortSignal(signal),
      ) ?? [],
  })

/** What became of a credit. */
export const usesOf = ({ kind, id }: Pick<Credit, 'kind' | 'id'>) =>
  tableQuery({
    key: ['fiscora-credit-uses', id],
    tables: ['ledgra_credit_uses'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_credit_uses')
          .select(
            '*, invoice:ledgra_invoices (invoice_number), bank:ledgra_bank_accounts (account_name)',
          )
          .eq(kind === 'retainer' ? 'retainer_id' : 'credit_note_id', id)
          .order('created_at')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })
