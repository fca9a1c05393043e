import { useQuery } from '@tanstack/react-query'
import { dayOf } from '#lib/day.ts'
import { roundTo, sum } from '#lib/number.ts'
import { readFilled, readObject } from '#lib/read.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { ledgerSums } from '../ledger/sums.ts'

/** What payments at other rates than their documents' have brought since January, below 0 for a loss. */
export function useRealizedGain(): number | undefined {
  const company = useActiveCompany()
  const companyId = company?.id ?? null
  const chart = accounts.useList(companyId).rows
  const year = dayOf(new Date()).slice(0, 4)
  const { data } = useQuery(ledgerSums(companyId, { from: `${year}-01-01` }))
  const fx = readObject(readObject(company?.settings).fx)
  const codes = [
    readFilled(fx.realized_gain_account) ?? '7300',
    readFilled(fx.realized_loss_account) ?? '8300',
  ]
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
