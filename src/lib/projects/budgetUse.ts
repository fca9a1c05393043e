import { percentOfWhole, toNumber } from '../number.ts'

export interface BudgetedProject {
  budget?: number | null
  budget_alert_threshold?: number | null
  budget_alert_enabled?: boolean | null
}

export type BudgetLevel = 'ok' | 'warn' | 'over'

export const hasBudget = ({ budget }: BudgetedProject): boolean => toNumber(budget) > 0

/** The percentage of its budget from which a project is watched. */
export const alertThreshold = ({ budget_alert_threshold: threshold }: BudgetedProject): number =>
  threshold || 80

export const percentUsed = (actualCost: number, { budget }: BudgetedProject): number =>
  percentOfWhole(actualCost, toNumber(budget))

export function budgetLevel(percent: number, project: BudgetedProject): BudgetLevel {
  if (percent >= 100) return 'over'
  return percent >= alertThreshold(project) ? 'warn' : 'ok'
}
