import { roundTo, shiftPoint, splitWhole, sum } from '../number.ts'
import { byCode, total } from './balances.ts'

export interface BudgetedAccount {
  accountId: string
  code: string | null
  name: string
  type: 'revenue' | 'expense'
  actual: number
  budget: number
}

/** A positive variance is good news: more earned or less spent than planned. */
export interface BudgetVarianceRow extends Omit<BudgetedAccount, 'type'> {
  variance: number
  variancePct: number | null
}

export interface BudgetVarianceSection {
  key: BudgetedAccount['type']
  label: string
  rows: BudgetVarianceRow[]
  actual: number
  budget: number
  variance: number
}

/** None where nothing was planned. */
export const percentOfBudget = (variance: number, budget: number): number | null =>
  budget === 0 ? null : (variance / Math.abs(budget)) * 100

function sectionOf(
  key: BudgetedAccount['type'],
  label: string,
  accounts: readonly BudgetedAccount[],
): BudgetVarianceSection {
  const rows = accounts
    .filter(({ type }) => type === key)
    .sort((a, b) => byCode(asAccount(a), asAccount(b)))
    .map(({ type, ...account }): BudgetVarianceRow => {
      const { actual, budget } = account
      const variance = total(type === 'revenue' ? [actual, -budget] : [budget, -actual])
      return { ...account, variance, variancePct: percentOfBudget(variance, budget) }
    })
  const add = (field: 'actual' | 'budget' | 'variance') => total(rows.map((row) => row[field]))
  return {
    key,
    label,
    rows,
    actual: add('actual'),
    budget: add('budget'),
    variance: add('variance'),
  }
}
const asAccount = ({ accountId, code, name, type }: BudgetedAccount) => ({
  id: accountId,
  code,
  name,
  account_type: type,
  sub_type: null,
})

export function budgetVariance(accounts: readonly BudgetedAccount[], fiscalYear: number) {
  const revenue = sectionOf('revenue', 'Revenue', accounts)
  const expense = sectionOf('expense', 'Expenses', accounts)
  const actual = total([revenue.actual, -expense.actual])
  const budget = total([revenue.budget, -expense.budget])
  const variance = total([revenue.variance, expense.variance])
  return {
    sections: [revenue, expense],
    net: { actual, budget, variance, variancePct: percentOfBudget(variance, budget) },
    fyFrom: `${fiscalYear}-01-01`,
    fyTo: `${fiscalYear}-12-31`,
  }
}

/**
 * Splits a year's sum over its months, to the last cent. Months that have figures keep their proportions;
 * empty ones get equal parts.
 */
export function spreadYear(amount: number, months: readonly number[], digits = 2): number[] {
  const units = (value: number) => Math.round(shiftPoint(value, digits))
  const hasShape = sum(months) !== 0 && months.every((month) => month * sum(months) >= 0)
  const weights = months.map((month) => (hasShape ? Math.abs(units(month)) : 1))
  const sign = amount < 0 ? -1 : 1
  return splitWhole(Math.abs(units(amount)), weights).map(
    (part) => roundTo(shiftPoint(part, -digits), digits) * sign + 0,
  )
}
