import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { EquityCompany } from '../records/companies.ts'

export type LedgerAccount = Row<'ledgra_accounts'>

const financeCompanies = defineRecords({
  table: 'ledgra_companies',
  key: 'sharewick-finance-companies',
  scope: 'workspace_id',
  order: [['name', 'asc']],
})

export const ledgerAccounts = defineRecords({
  table: 'ledgra_accounts',
  key: 'sharewick-ledger-accounts',
  scope: 'company_id',
  order: [['code', 'asc']],
})

const capabilitiesIn = (companyId: string | null) =>
  tableQuery({
    key: ['sharewick-finance-rights', companyId],
    tables: ['ledgra_members', 'ledgra_roles'],
    enabled: companyId !== null,
    read: () => callDatabase('ledgra_my_capabilities', { p_company_id: companyId! }),
  })

/** The finance companies that a company can post to, and the one that it does. */
export function useFinanceBooks(company: EquityCompany) {
  const linked = company.ledgra_company_id
  const { rows: choices, query } = financeCompanies.useList(company.workspace_id)
  const { data: capabilities = [] } = useQuery(capabilitiesIn(linked))
  return {
    choices,
    query,
    /** Missing too for those who may not see it. */
    books: choices.find(({ id }) => id === linked),
    mayPost: capabilities.includes('accounting.post'),
  }
}

interface FinanceLink {
  financeCompanyId: string
  expenseAccountId: string
  equityAccountId: string
}

export const linkFinance = (companyId: string, link: FinanceLink) =>
  write({
    run: () =>
      callDatabase('sharewick_link_finance', {
        p_company_id: companyId,
        p_finance_company_id: link.financeCompanyId,
        p_expense_account_id: link.expenseAccountId,
        p_equity_account_id: link.equityAccountId,
      }),
    changes: ['sharewick_companies'],
    success: 'Books chosen',
  })

const usualNames = {
  expense: /\b(stock|share|equity|option)s?\b.*\b(comp|payment|expense|plan)/i,
  equity: /paid[- ]in|share premium|capital reserve/i,
}

/** The account that a chart most likely means for what grants cost, by its name. */
export const proposeAccount = (
  accounts: readonly LedgerAccount[],
  type: keyof typeof usualNames,
): string | null =>
  accounts.find(({ account_type, name }) => account_type === type && usualNames[type].test(name))
    ?.id ?? null
