import { callDatabase } from '#core/data/functions.ts'
import type { BillImportRow, InvoiceImportRow } from '#lib/ledger/listImport.ts'
import { financeToast } from '../kit/financeToast.ts'
import { friendlyErrorMessage } from '../kit/friendlyErrorMessage.ts'
import { changeDocuments } from '../trade/documents.ts'
import { ensureImportPlaceholderContact } from './ensureImportPlaceholderContact.ts'

const line = { description: '(Imported - add line items)', quantity: 1, unit_price: 0 }

/** Adds a draft for each row of a file, all of them with a contact that is still to be chosen. */
async function importDrafts(
  kind: 'invoice' | 'bill',
  companyId: string | null,
  rows: readonly (InvoiceImportRow | BillImportRow)[],
): Promise<void> {
  const who = kind === 'invoice' ? 'customer' : 'vendor'
  let contactId: string
  try {
    if (!companyId) throw new Error('No active company')
    contactId = await ensureImportPlaceholderContact(companyId, who)
  } catch (cause) {
    financeToast.error(`Import failed — couldn't prepare placeholder ${who}`, {
      description: friendlyErrorMessage(cause, ''),
    })
    throw cause
  }
  let imported = 0
  const failures: unknown[] = []
  await changeDocuments(async () => {
    for (const { issue_date, due_date, currency, notes, status, ...number } of rows) {
      await callDatabase('ledgra_save_document', {
        p_company_id: companyId,
        p_kind: kind,
        p_document: {
          contact_id: contactId,
          issue_date,
          due_date,
          currency,
          ...(notes && { notes }),
          ...number,
        },
        p_lines: [line],
      }).then(
        () => {
          imported += 1
        },
        (cause) => failures.push(cause),
      )
    }
  })
  if (imported > 0) financeToast.success(`Imported ${imported} ${kind}s as drafts`)
  if (failures.length > 0) {
    financeToast.error(`${failures.length} ${kind}s failed to import`, {
      description: friendlyErrorMessage(failures[0], '') || undefined,
    })
  }
}

export const importInvoicesAsDrafts = (
  companyId: string | null,
  rows: readonly InvoiceImportRow[],
) => importDrafts('invoice', companyId, rows)

export const importBillsAsDrafts = (companyId: string | null, rows: readonly BillImportRow[]) =>
  importDrafts('bill', companyId, rows)
