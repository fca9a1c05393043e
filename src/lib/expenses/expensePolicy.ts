import type { PolicyViolation } from './expenses.ts'

export interface ExpensePolicyRule {
  code: string
  description: string
  /** Only for categories whose name has this in it. */
  category_match?: string
  amount_above?: number
  requires_receipt?: boolean
  /** Who has to look at it. */
  approver_role?: string
}

const defaultExpensePolicy: readonly ExpensePolicyRule[] = [
  {
    code: 'receipt_required',
    description: 'Expenses above 25 need a receipt',
    amount_above: 25,
    requires_receipt: true,
  },
  {
    code: 'meals_limit',
    description: 'Meals above 150 need a word on who took part',
    category_match: 'meal',
    amount_above: 150,
  },
  {
    code: 'travel_limit',
    description: 'Travel above 2,000',
    category_match: 'travel',
    amount_above: 2000,
    approver_role: 'manager',
  },
  {
    code: 'large_expense',
    description: 'Expenses above 5,000',
    amount_above: 5000,
    approver_role: 'finance',
  },
]

interface ExpenseFacts {
  amount: number
  currency: string
  date: string
  category_name?: string | null
  has_receipt: boolean
}

/** What about an expense is outside the policy. It is told, and holds nothing up. */
export function checkExpensePolicy(
  { amount, currency, category_name, has_receipt }: ExpenseFacts,
  rules: readonly ExpensePolicyRule[] = defaultExpensePolicy,
): PolicyViolation[] {
  const category = (category_name ?? '').toLowerCase()
  return rules
    .filter(
      ({ category_match, amount_above, requires_receipt }) =>
        !(category_match && !category.includes(category_match.toLowerCase())) &&
        !(amount_above !== undefined && !(amount > amount_above)) &&
        !(requires_receipt && has_receipt),
    )
    .map(({ code, description, requires_receipt, approver_role }) => ({
      code,
      message: requires_receipt
        ? `${description} (this one is ${currency} ${amount.toFixed(2)})`
        : approver_role
          ? `${description} — flagged for ${approver_role} approval`
          : description,
      severity: 'warning',
    }))
}
