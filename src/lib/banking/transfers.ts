import { readDay } from '../day.ts'
import { amountOf, type BankIssue, failing } from './issue.ts'

export interface BankTransferInput {
  from_bank_account_id?: string | null
  to_bank_account_id?: string | null
  transfer_date?: string | null
  amount?: number | string | null
  reference?: string | null
  memo?: string | null
}

/** Everything that keeps a transfer between two accounts from being made. */
export function validateBankTransfer(
  input: BankTransferInput,
  accounts: readonly { id: string; currency?: string | null }[] = [],
): BankIssue[] {
  const { from_bank_account_id: from, to_bank_account_id: to, transfer_date: date } = input
  const amount = amountOf(input.amount)
  const isKnown = accounts.length > 0 && from && to
  const [source, target] = [from, to].map((id) => accounts.find((account) => account.id === id))
  const [sold, bought] = [source?.currency, target?.currency]
  return failing([
    [!from, 'missing_from', 'From account is required'],
    [!to, 'missing_to', 'To account is required'],
    [from && from === to, 'same_account', 'From and To accounts must differ'],
    [!date, 'missing_date', 'Transfer date is required'],
    [date && readDay(date) !== date, 'invalid_date', 'Transfer date must be a valid ISO date'],
    [amount === undefined, 'invalid_amount', 'Amount must be a number'],
    [
      amount !== undefined && amount <= 0,
      'non_positive_amount',
      'Amount must be greater than zero',
    ],
    [
      isKnown && !(source && target),
      'unknown_account',
      'One of the bank accounts could not be found',
    ],
    [
      isKnown && sold && bought && sold.toUpperCase() !== bought.toUpperCase(),
      'currency_mismatch',
      `Cannot transfer between ${sold} and ${bought} accounts without FX`,
    ],
  ])
}

/** The line that a transfer leaves at either bank. The database writes them; a form shows them before. */
export function buildTransferTransactions(transferId: string, input: BankTransferInput) {
  const note = (input.memo ?? input.reference ?? '').trim()
  const line = (bankAccountId: string | null | undefined, way: string, txn_type: string) => ({
    bank_account_id: bankAccountId,
    date: input.transfer_date,
    description: `Transfer ${way} account${note && ` — ${note}`}`,
    amount: input.amount,
    txn_type,
    is_reconciled: false,
    transfer_id: transferId,
    reference: input.reference ?? null,
  })
  return [
    line(input.from_bank_account_id, 'to', 'debit'),
    line(input.to_bank_account_id, 'from', 'credit'),
  ] as const
}
