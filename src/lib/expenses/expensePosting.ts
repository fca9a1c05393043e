import { roundTo } from '../number.ts'
import type { PaymentSource } from './expenses.ts'

interface PostingAccount {
  id: string
  code: string | null
  name: string
}

export interface PostingLine {
  account_id: string
  debit: number
  credit: number
  description: string
}

interface ExpensePosting {
  amount: number
  taxAmount: number | null | undefined
  paymentSource: PaymentSource
  categoryAccount: PostingAccount | null | undefined
  paymentAccount: PostingAccount | null | undefined
  inputVatAccount: PostingAccount | null | undefined
  reimbursementsAccount: PostingAccount | null | undefined
  description: string
}

/** What approving an expense posts, so that its approver sees it first. The database posts by the same rule. */
export function buildExpensePosting({
  amount,
  taxAmount,
  paymentSource,
  categoryAccount,
  paymentAccount,
  inputVatAccount,
  reimbursementsAccount,
  description,
}: ExpensePosting): { lines: PostingLine[]; errors: string[] } {
  const total = roundTo(amount, 2)
  const tax = Math.max(roundTo(taxAmount ?? 0, 2), 0)
  const isOwed = paymentSource === 'personal_card'
  const credited = isOwed ? reimbursementsAccount : paymentAccount
  const checks: [wrong: boolean, message: string][] = [
    [!(total > 0), 'Amount must be greater than zero'],
    [tax > total, 'Tax amount cannot exceed total amount'],
    [!categoryAccount, 'Category account is required'],
    [tax > 0 && !inputVatAccount, 'Input VAT account (code 1410) is required when tax > 0'],
    [
      !credited,
      isOwed
        ? 'Employee Reimbursements Payable account (code 2300) is required'
        : 'Payment account is required for company-card and cash expenses',
    ],
  ]
  const errors = checks.filter(([wrong]) => wrong).map(([, message]) => message)
  if (errors.length > 0 || !categoryAccount || !credited) return { lines: [], errors }

  const line = (account: PostingAccount, debit: number, credit: number, text = description) => ({
    account_id: account.id,
    debit,
    credit,
    description: text,
  })
  return {
    lines: [
      line(categoryAccount, roundTo(total - tax, 2), 0),
      ...(tax > 0 && inputVatAccount
        ? [line(inputVatAccount, tax, 0, `Input VAT — ${description}`)]
        : []),
      line(credited, 0, total),
    ],
    errors: [],
  }
}
