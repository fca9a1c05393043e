import { amountOf, type BankIssue, failing } from './issue.ts'

export interface BankAccountInput {
  account_name?: string | null
  account_id?: string | null
  currency?: string | null
  account_number_masked?: string | null
  balance?: number | string | null
}

const nameLimit = 80
const key = (text: string | null | undefined) => text?.trim().toLowerCase() ?? ''

/** Everything that is wrong with a bank account, in the order of its fields. */
export function validateBankAccount(
  input: BankAccountInput,
  others: readonly { id: string; account_name: string }[] = [],
  editedId?: string,
): BankIssue[] {
  const name = input.account_name?.trim() ?? ''
  const mask = input.account_number_masked?.trim() ?? ''
  const { balance } = input
  const isBalanceGiven = balance !== undefined && balance !== null && balance !== ''
  return failing([
    [!name, 'missing_name', 'Account name is required', 'account_name'],
    [
      name.length > nameLimit,
      'name_too_long',
      `Account name must be ${nameLimit} characters or fewer`,
      'account_name',
    ],
    [
      !input.account_id,
      'missing_ledger_account',
      'Linked ledger account is required',
      'account_id',
    ],
    [
      !/^[A-Z]{3}$/.test((input.currency ?? 'USD').trim().toUpperCase()),
      'invalid_currency',
      'Currency must be a 3-letter ISO code',
      'currency',
    ],
    [
      mask && !/(^|\D)\d{2,6}$/.test(mask),
      'invalid_mask',
      'Masked account number must end with 2-6 digits',
      'account_number_masked',
    ],
    [
      isBalanceGiven && amountOf(balance) === undefined,
      'invalid_balance',
      'Opening balance must be a number',
      'balance',
    ],
    [
      name &&
        others.some((other) => other.id !== editedId && key(other.account_name) === key(name)),
      'duplicate_name',
      'Another bank account already uses this name',
      'account_name',
    ],
  ])
}
