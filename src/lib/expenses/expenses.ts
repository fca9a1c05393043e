import type { Database } from '../database.generated.ts'
import { roundTo } from '../number.ts'

type Row = Database['public']['Tables']['ledgra_expenses']['Row']

const expenseStatuses = ['pending', 'approved', 'rejected', 'reimbursed'] as const
export type ExpenseStatus = (typeof expenseStatuses)[number]

export const paymentSources = ['personal_card', 'company_card', 'cash'] as const
export type PaymentSource = (typeof paymentSources)[number]

export interface PolicyViolation {
  code: string
  message: string
  severity: 'warning'
}

/** An expense as lists show it. */
export interface FinanceExpense extends Omit<Row, 'payment_source' | 'policy_violations'> {
  payment_source: PaymentSource
  policy_violations: PolicyViolation[]
  contact_name: string | null
  category_name: string | null
  project_name: string | null
}

/** What a form, a trip or a receipt hands over to become an expense. */
export interface ExpenseInput {
  date: string
  amount: number
  tax_amount?: number
  description: string
  category_account_id?: string | null
  payment_account_id?: string | null
  contact_id?: string | null
  notes?: string | null
  is_billable?: boolean
  project_id?: string | null
  currency?: string
  exchange_rate?: number | null
  receipt_url?: string | null
  payment_source?: PaymentSource
  /** A name by which the same purchase is known again. */
  merchant?: string
  /** Without it, the expense stays with its writer. */
  submit?: boolean
}

export const statusLabels: Record<string, string> = {
  draft: 'Draft',
  pending: 'Pending',
  approved: 'Approved',
  rejected: 'Rejected',
  reimbursed: 'Reimbursed',
}

export const sourceLabels: Record<string, string> = {
  personal_card: 'Personal card',
  company_card: 'Company card',
  cash: 'Cash / bank',
}

/** An expense that was saved and not handed in yet is a draft to people. */
export const shownStatus = ({
  status,
  submitted_at,
  submitted_by,
}: Pick<Row, 'status' | 'submitted_at' | 'submitted_by'>): string =>
  status === 'pending' && !submitted_at && submitted_by ? 'draft' : status

export const expenseReference = (id: string): string =>
  `EXP-${id.replaceAll('-', '').slice(0, 8).toUpperCase()}`

interface PaidFrom {
  name: string
  account_type: string
  sub_type: string | null
}

/** How something was paid, by the account that it was paid from; nothing where the account doesn't tell. */
export function inferPaymentSource(account: PaidFrom): PaymentSource | undefined {
  const { name, account_type, sub_type } = account
  if (sub_type === 'credit_card' || /\bcard\b/i.test(name)) return 'company_card'
  if (sub_type === 'cash' || sub_type === 'bank') return 'cash'
  return account_type === 'asset' ? 'cash' : undefined
}

/** The same purchase, handed in twice, has the same one. */
export const expenseFingerprint = (
  seller: string | null | undefined,
  { date, amount, currency }: { date: string; amount: number; currency: string },
  userId: string,
): string =>
  [(seller ?? '').trim().toLowerCase(), date, roundTo(amount, 3), currency, userId].join('|')

/** Expenses that have the same status, currency and so on, as the database counts them. */
export interface ExpenseGroup {
  status: string
  currency: string
  is_flagged: boolean
  is_this_month: boolean
  count: number
  amount: number
}

export type ByCurrency = Record<string, number>

interface ExpenseStats {
  total: number
  pending: number
  approved: number
  rejected: number
  /** Pending, and outside the policy. */
  flagged: number
  totalAmount: number
  thisMonth: number
  totalByCurrency: ByCurrency
  thisMonthByCurrency: ByCurrency
  pendingByCurrency: ByCurrency
}

export function summarizeExpenses(groups: readonly ExpenseGroup[]): ExpenseStats {
  const count = (fits: (group: ExpenseGroup) => boolean) =>
    groups.filter(fits).reduce((sum, group) => sum + group.count, 0)
  const amounts = (fits: (group: ExpenseGroup) => boolean) => {
    const sums: ByCurrency = {}
    for (const { currency, amount } of groups.filter(fits)) {
      const code = currency.toUpperCase() || 'USD'
      sums[code] = roundTo((sums[code] ?? 0) + amount, 3)
    }
    return sums
  }
  const sumOf = (sums: ByCurrency) =>
    Object.values(sums).reduce((sum, amount) => roundTo(sum + amount, 3), 0)
  const totalByCurrency = amounts(() => true)
  const thisMonthByCurrency = amounts((group) => group.is_this_month)
  return {
    total: count(() => true),
    pending: count(({ status }) => status === 'pending'),
    approved: count(({ status }) => status === 'approved'),
    rejected: count(({ status }) => status === 'rejected'),
    flagged: count(({ status, is_flagged }) => status === 'pending' && is_flagged),
    totalAmount: sumOf(totalByCurrency),
    thisMonth: sumOf(thisMonthByCurrency),
    totalByCurrency,
    thisMonthByCurrency,
    pendingByCurrency: amounts(({ status }) => status === 'pending'),
  }
}
