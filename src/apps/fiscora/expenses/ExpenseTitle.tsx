import { Paperclip, TriangleAlert } from 'lucide-react'
import type { FinanceExpense } from '#lib/expenses/expenses.ts'

/** What an expense was for, and at a glance whether there is a receipt and whether it keeps to the policy. */
export function ExpenseTitle({ expense }: { expense: FinanceExpense }) {
  const { description, receipt_url, policy_violations, status } = expense
  return (
    <span className="flex min-w-0 items-center gap-1.5">
      <span className="truncate font-medium">{description}</span>
      {receipt_url && (
        <Paperclip aria-label="With receipt" className="size-3.5 shrink-0 text-muted-foreground" />
      )}
      {policy_violations.length > 0 && status === 'pending' && (
        <span
          title={policy_violations.map(({ message }) => message).join('\n')}
          className="shrink-0 text-warning"
        >
          <TriangleAlert aria-label="Outside the policy" className="size-3.5" />
        </span>
      )}
    </span>
  )
}
