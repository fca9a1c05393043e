import { writeCsv } from '#lib/csv.ts'
import type { ExpenseMonth } from '#lib/grants/expense.ts'
import type { FairValueAssumptions } from '#lib/grants/fairValue.ts'
import { percentText } from './assumptions.ts'

interface ExpenseReport {
  companyName: string
  /** Such as "ASC 718". */
  standard: string
  assumptions: FairValueAssumptions
  /** The grants that get a column each. */
  grants: readonly { id: string; recipient_name: string | null }[]
  schedule: readonly ExpenseMonth[]
}

export function expenseCsv({
  companyName,
  standard,
  assumptions,
  grants,
  schedule,
}: ExpenseReport): string {
  return writeCsv([
    [`${standard} Stock-comp expense schedule`, companyName],
    ['Volatility', percentText(assumptions.volatility)],
    ['Risk-free rate', percentText(assumptions.riskFree)],
    ['Dividend yield', percentText(assumptions.dividendYield)],
    ['Forfeiture rate', percentText(assumptions.forfeitureRate)],
    ['Attribution', assumptions.attribution],
    [],
    [
      'Month',
      'Total expense',
      'Cumulative',
      ...grants.map(({ recipient_name }) => recipient_name || 'Unknown'),
    ],
    ...schedule.map((month) => {
      const amounts = new Map(month.perGrant.map(({ grantId, amount }) => [grantId, amount]))
      return [
        month.monthLabel,
        month.total.toFixed(2),
        month.cumulative.toFixed(2),
        ...grants.map(({ id }) => (amounts.get(id) ?? 0).toFixed(2)),
      ]
    }),
  ])
}
