import type { BudgetLevel } from '#lib/projects/budgetUse.ts'

export const budgetColors: Record<BudgetLevel, string> = {
  ok: 'var(--primary)',
  warn: 'var(--warning)',
  over: 'var(--destructive)',
}
