import type { QueryClient } from '@tanstack/react-query'

const summaries = [
  'fiscora-invoice-summary',
  'fiscora-expense-summary',
  'fiscora-bill-summary',
  'fiscora-cashflow',
  'fiscora-income-expense',
  'fiscora-top-expenses',
]

/** Has the dashboard's figures read again, after money has moved. */
export function invalidateFinanceSummaries(cache: QueryClient): void {
  for (const key of summaries) void cache.invalidateQueries({ queryKey: [key] })
}
