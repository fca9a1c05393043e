import { useMemo } from 'react'
import { defaultAccountSlots } from '#lib/ledger/defaultAccounts.ts'
import { readObject } from '#lib/read.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { accounts as accountRecords } from '../../ledger/accounts/accounts.ts'

/** The accounts to choose from, and the company's own for a purpose such as "inventory". */
export function useDefaultAccounts() {
  const { companyId } = useCompanyContext()
  const company = useActiveCompany()
  const { rows, isLoading } = accountRecords.useList(companyId)
  return useMemo(() => {
    const accounts = rows.filter(({ is_active }) => is_active)
    const chosen = readObject(readObject(company?.settings).default_accounts)
    return {
      accounts,
      isLoading,
      defaultAccount: (purpose: string): string | null => {
        const code = defaultAccountSlots.find(({ key }) => key === purpose)?.code
        const account =
          accounts.find(({ id }) => id === chosen[purpose]) ??
          accounts.find((each) => each.code?.trim().toLowerCase() === code)
        return account?.id ?? null
      },
    }
  }, [rows, isLoading, company])
}
