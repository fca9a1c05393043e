import { StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import { type FinanceExpense, shownStatus, statusLabels } from '#lib/expenses/expenses.ts'

const tones: Record<string, Tone> = {
  pending: 'warning',
  approved: 'primary',
  rejected: 'destructive',
  reimbursed: 'success',
}

type Stand = Pick<FinanceExpense, 'status' | 'submitted_at' | 'submitted_by'>

export function ExpenseStatus({ expense }: { expense: Stand }) {
  const status = shownStatus(expense)
  return <StatusBadge tone={tones[status]}>{statusLabels[status] ?? status}</StatusBadge>
}
