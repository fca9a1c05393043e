import type { ReportPeriod } from '#lib/reports/period.ts'
import { useBreakdown } from './breakdownQuery.ts'

export interface ContactShare {
  id: string | null
  name: string
  total: number
  paid: number
  due: number
  documents: number
}

export interface CountedShare {
  id: string | null
  name: string
  total: number
  count: number
}

interface DocumentBreakdown {
  contacts: ContactShare[]
  items: CountedShare[]
  people: { id: string | null; name: string; total: number; documents: number }[]
}

export const useSalesBreakdowns = (period: ReportPeriod) =>
  useBreakdown<DocumentBreakdown>(
    'fiscora-sales-breakdowns',
    'ledgra_document_breakdown',
    ['ledgra_invoices', 'ledgra_contacts', 'ledgra_items'],
    period,
    { p_kind: 'invoice' },
  )

export const usePurchasesBreakdowns = (period: ReportPeriod) =>
  useBreakdown<DocumentBreakdown>(
    'fiscora-purchases-breakdowns',
    'ledgra_document_breakdown',
    ['ledgra_bills', 'ledgra_contacts', 'ledgra_items'],
    period,
    { p_kind: 'bill' },
  )

export const useExpenseBreakdowns = (period: ReportPeriod) =>
  useBreakdown<{
    categories: CountedShare[]
    employees: CountedShare[]
    projects: CountedShare[]
  }>(
    'fiscora-expense-breakdowns',
    'ledgra_expense_breakdown',
    ['ledgra_expenses', 'ledgra_accounts', 'ledgra_projects'],
    period,
  )
