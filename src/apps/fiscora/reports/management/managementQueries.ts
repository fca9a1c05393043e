import { useQuery } from '@tanstack/react-query'
import type { TableName } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import type { Day } from '#lib/day.ts'
import { type BudgetedAccount, budgetVariance } from '#lib/reports/budget.ts'
import type { ExecutiveSummary } from '#lib/reports/executiveSummary.ts'
import { type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { type Budget, budgets } from '../../budgets/budgets.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { type BankAccountMovement, bankSummary } from './bankSummary.ts'
import { type EquitySum, equityMovements } from './equityMovements.ts'

/** A report that the database works out for the open company. */
function useFigures<Answer, Report = Answer>(
  key: (companyId: string | null) => readonly unknown[],
  tables: TableName[],
  call: Parameters<typeof callDatabase>[0],
  args: object,
  shape: (answer: Answer) => Report = (answer) => answer as unknown as Report,
) {
  const { companyId } = useCompanyContext()
  return useQuery(
    tableQuery<Report>({
      key: [...key(companyId)],
      tables,
      enabled: companyId !== null,
      read: async () =>
        shape((await callDatabase(call, { p_company_id: companyId!, ...args } as never)) as Answer),
    }),
  )
}

const bounds = (period: ReportPeriod) => {
  const { from, to } = tidyPeriod(period)
  return {
    key: [from ?? null, to ?? null],
    args: { ...(from && { p_from: from }), ...(to && { p_to: to }) },
  }
}

/** A month, counted from 1, beside the one before. */
export const useExecutiveSummary = (year: number, month: number) =>
  useFigures<ExecutiveSummary>(
    (id) => ['fiscora-executive-summary', id, year, month],
    [
      'ledgra_bank_accounts',
      'ledgra_bank_transactions',
      'ledgra_journal_entries',
      'ledgra_invoices',
      'ledgra_bills',
    ],
    'ledgra_executive_summary',
    { p_year: year, p_month: month },
  )

export const useBudgets = () => {
  const { companyId } = useCompanyContext()
  return budgets.useList(companyId).query
}

export const useBudgetVariance = (budget: Budget | undefined) =>
  useQuery(
    tableQuery({
      key: ['fiscora-budget-variance', budget?.company_id ?? null, budget?.id ?? null],
      tables: ['ledgra_budgets', 'ledgra_budget_lines', 'ledgra_journal_entries'],
      enabled: budget !== undefined,
      read: async () =>
        budgetVariance(
          (await callDatabase('ledgra_budget_variance', {
            p_budget_id: budget!.id,
          })) as unknown as BudgetedAccount[],
          budget!.fiscal_year,
        ),
    }),
  )

export const useBankSummary = (period: ReportPeriod) =>
  useFigures(
    (id) => ['fiscora-bank-summary', id, ...bounds(period).key],
    ['ledgra_bank_accounts', 'ledgra_bank_transactions'],
    'ledgra_bank_summary',
    bounds(period).args,
    (rows: BankAccountMovement[]) => bankSummary(rows),
  )

export type AgedKind = 'ar' | 'ap'
export const agingBuckets = {
  current: 'Current',
  days30: '1–30 days',
  days60: '31–60 days',
  days90: '61–90 days',
  over90: 'Over 90 days',
} as const
type AgingBucket = keyof typeof agingBuckets

export interface AgedContact {
  contactId: string
  contactName: string
  documents: {
    id: string
    number: string
    issueDate: Day
    dueDate: Day | null
    daysOverdue: number
    total: number
    paid: number
    outstanding: number
    bucket: AgingBucket
  }[]
  subtotal: Record<AgingBucket | 'total' | 'paid' | 'outstanding', number>
}

/** Open invoices, or open bills ("ap"), issued up to a day. */
export const useAgedDetail = (kind: AgedKind, asOf: Day) =>
  useFigures<AgedContact[]>(
    (id) => ['fiscora-aged-detail', kind, id, asOf],
    [kind === 'ap' ? 'ledgra_bills' : 'ledgra_invoices', 'ledgra_contacts'],
    'ledgra_aged_detail',
    { p_kind: kind, p_as_of: asOf },
  )

export type RevenueKind = 'income' | 'spending'
export interface ContactRevenue {
  rows: {
    contactId: string
    name: string
    count: number
    total: number
    paid: number
    due: number
    billTotal: number
    expenseTotal: number
  }[]
  grandTotal: number
}

export const useContactRevenue = (kind: RevenueKind, period: ReportPeriod) =>
  useFigures<ContactRevenue>(
    (id) => ['fiscora-contact-revenue', id, kind, ...bounds(period).key],
    ['ledgra_invoices', 'ledgra_bills', 'ledgra_expenses', 'ledgra_contacts'],
    'ledgra_contact_revenue',
    { p_kind: kind, ...bounds(period).args },
  )

export const useEquityMovements = (period: ReportPeriod) =>
  useFigures(
    (id) => ['fiscora-equity-movements', id, ...bounds(period).key],
    ['ledgra_journal_entries', 'ledgra_accounts'],
    'ledgra_equity_movements',
    bounds(period).args,
    (sums: EquitySum[]) => equityMovements(sums),
  )
