import { exactSum } from '#lib/number.ts'
import type { DocumentRecord } from './records.ts'

/** What an imported document comes to, what of it is paid, and the status that follows. */
export function documentAmounts({ lines, status: given, amount_paid }: DocumentRecord) {
  const subtotal = exactSum(lines.map(({ amount }) => amount))
  const taxTotal = exactSum(lines.map(({ tax_amount }) => tax_amount))
  const total = exactSum([subtotal, taxTotal])
  const paid = given === 'paid' ? total : Math.min(amount_paid, total)
  const stays = given === 'void' || given === 'draft' || total <= 0
  const status = stays ? given : paid >= total - 0.005 ? 'paid' : paid > 0.005 ? 'partial' : given
  const isOwed = status !== 'void' && status !== 'draft'
  return { subtotal, taxTotal, total, paid, status, open: isOwed ? exactSum([total, -paid]) : 0 }
}

/** A document as the database takes it, its contact and accounts found. */
export function documentToWrite(
  document: DocumentRecord,
  number: string,
  contactId: string | null,
  accountOf: (text: string | null) => string | null,
) {
  const { subtotal, taxTotal, total, paid, status } = documentAmounts(document)
  return {
    number: number.trim(),
    contact_id: contactId,
    status,
    issue_date: document.issue_date,
    // A few programs date what is due at once to the day before.
    due_date: [document.issue_date, document.due_date].toSorted().at(-1)!,
    currency: document.currency,
    subtotal,
    tax_total: taxTotal,
    total,
    amount_paid: paid,
    notes: document.notes ? `${document.notes}\n[Imported]` : '[Imported from prior system]',
    lines: document.lines.map(({ account_code, ...line }) => ({
      ...line,
      account_id: accountOf(account_code),
    })),
  }
}
