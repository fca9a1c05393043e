import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { localToday } from '#lib/day.ts'

/** Amounts as the documents have them, by currency. */
export type ByCurrency = Record<string, number>

interface DocumentSummary {
  totalByCurrency: ByCurrency
  outstandingByCurrency: ByCurrency
  overdueByCurrency: ByCurrency
  /** In the company's currency, at the documents' own rates. */
  totalBase: number
  outstandingBase: number
  overdueBase: number
  count: number
}

interface DashboardSummaries {
  invoices: DocumentSummary & {
    draftCount: number
    /** Without tax, as in the profit and loss. */
    thisMonthBase: number
    lastMonthBase: number
  }
  bills: DocumentSummary & { billCount: number }
  expenses: { totalByCurrency: ByCurrency; totalBase: number; pending: number; count: number }
}

/** The change from one month to the next in percent; nothing where neither had any. */
export const monthOnMonth = (last: number, current: number): number | undefined =>
  last > 0 ? ((current - last) / last) * 100 : current > 0 ? 100 : undefined

/** What was sold, bought and spent, summed by the database over all documents. */
export const useDashboardSummaries = (companyId: string | null) =>
  useQuery(
    tableQuery<DashboardSummaries>({
      key: ['fiscora-invoice-summary', companyId],
      tables: ['ledgra_invoices', 'ledgra_bills', 'ledgra_expenses'],
      enabled: companyId !== null,
      read: async () =>
        (await callDatabase('ledgra_dashboard_summaries', {
          p_company_id: companyId!,
          p_today: localToday(),
        })) as unknown as DashboardSummaries,
    }),
  )
