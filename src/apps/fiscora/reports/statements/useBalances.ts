import { useQuery } from '@tanstack/react-query'
import type { Day } from '#lib/day.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { balancePeriods } from '#lib/reports/balances.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { ledgerSums } from '../../ledger/sums.ts'
import { combineQueries } from '../kit/combineQueries.ts'

/**
 * The accounts, and what was posted to them up to a day: in earlier fiscal years and in this one. What the
 * earlier ones earned stands under the code that the accounting policy names.
 */
export function useBalances(day: Day) {
  const company = useActiveCompany()
  const companyId = company?.id ?? null
  const periods = balancePeriods(day, company?.fiscal_year_start ?? 1)
  const query = combineQueries(
    [
      accounts.useList(companyId).query,
      useQuery(ledgerSums(companyId, periods.earlier)),
      useQuery(ledgerSums(companyId, periods.year)),
    ],
    (chart, earlier, year) => ({ accounts: chart, earlier, year }),
  )
  const { retained_earnings_account } = readFinanceSettings(company?.settings, 'accounting_policy')
  return { query, periods, retainedCode: retained_earnings_account }
}
