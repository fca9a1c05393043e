import { callDatabase } from '#core/data/functions.ts'
import { changeDocuments } from '../../trade/documents.ts'

interface NewTransfer {
  from_bank_account_id: string
  to_bank_account_id: string
  transfer_date: string
  amount: number | string
  reference?: string | null
  memo?: string | null
  /** The banks' own lines of this movement, where there are any: they take the entry. */
  from_line_id?: string
  to_line_id?: string
}

/** Posts a transfer between two accounts, with a line at either. */
export async function createTransfer(companyId: string | null, transfer: NewTransfer) {
  if (!companyId) throw new Error('No company')
  return changeDocuments(
    () =>
      callDatabase('ledgra_transfer', {
        p_company_id: companyId,
        p_transfer: { ...transfer, amount: Number(transfer.amount) },
      }),
    'Money transferred',
  )
}
