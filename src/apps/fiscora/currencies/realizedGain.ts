import { useQuery } from '@tanstack/react-query'
import { localToday } from '#lib/day.ts'
import { readFinanceSettings } from '#lib/ledger/financeSettings.ts'
import { roundTo, sum } from '#lib/number.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { ledgerSums } from '../ledger/sums.ts'

/** What payments at other rates than their documents' have brought since January, below 0 for a loss. */
export function useRealizedGain(): number | undefined {
  const company = useActiveCompany()
  const companyId = company?.id ?? null
  const chart = accounts.useList(companyId).rows
  const year = localToday().slice(0, 4)
  const { data } = useQuery(ledgerSums(companyId, { from: `${year}-01-01` }))
  const fx = readFinanceSettings(company?.settings, 'fx')
  const codes = [fx.realized_gain_account, fx.realized_loss_account]
  const ids = chart.filter(({ code }) => code && codes.includes(code)).map(({ id }) => id)
  return (
    data &&
    roundTo(
      sum(
        data
          .filter(({ account_id }) => ids.includes(account_id))
          .map(({ debit, credit }) => credit - debit),
      ),
      2,
    )
  )
}
