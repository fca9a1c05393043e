import { exactSum, sum } from '#lib/number.ts'

interface Spent {
  category: string
  vendor: string
  amount: number
  status: string
}

export interface BudgetUse {
  spent: number
  /** What is left; below 0 where more was spent. */
  remaining: number
  isOver: boolean
  /** Of the budget, in whole percent, and more than 100 where more was spent. */
  usedPercent: number
}

/** What counts: whatever wasn't rejected. */
export const countedExpenses = <Expense extends Pick<Spent, 'status'>>(
  expenses: readonly Expense[],
): Expense[] => expenses.filter(({ status }) => status !== 'rejected')

export function budgetUse(
  budget: number,
  expenses: readonly Pick<Spent, 'amount' | 'status'>[],
): BudgetUse {
  const spent = exactSum(countedExpenses(expenses).map(({ amount }) => amount))
  return {
    spent,
    remaining: exactSum([budget, -spent]),
    isOver: spent > budget,
    usedPercent: budget > 0 ? Math.round((spent / budget) * 100) : 0,
  }
}

/** Who was paid most, with their part of everything in whole percent. */
export function topVendors(expenses: readonly Pick<Spent, 'vendor' | 'amount' | 'status'>[]) {
  const counted = countedExpenses(expenses)
  const whole = sum(counted.map(({ amount }) => amount))
  return [...Map.groupBy(counted, ({ vendor }) => vendor)]
    .map(([vendor, own]) => {
      const total = exactSum(own.map(({ amount }) => amount))
      return { vendor, total, percent: whole > 0 ? Math.round((total / whole) * 100) : 0 }
    })
    .sort((a, b) => b.total - a.total)
    .slice(0, 6)
}
