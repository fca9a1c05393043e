import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { type AccountType, isDebitNormal } from '#lib/ledger/accounts.ts'
import { byCode, total } from '#lib/reports/balances.ts'
import { type ReportPeriod, tidyPeriod } from '#lib/reports/period.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { accounts } from '../../ledger/accounts/accounts.ts'
import { type AccountLine, readAllLines } from '../kit/accountLines.ts'
import { combineQueries } from '../kit/combineQueries.ts'

interface AccountTotal {
  account_id: string
  count: number
  debit: number
  credit: number
}

export interface LedgerAccountTotals {
  accountId: string
  code: string | null
  name: string
  type: AccountType
  count: number
  total: { debit: number; credit: number; balance: number }
}

export const accountTitle = ({ code, name }: { code: string | null; name: string }): string =>
  [code, name].filter(Boolean).join(' — ')

/** A balance in the account's natural sign, from debits less credits. */
export const natural = (type: string, net: number): number => (isDebitNormal(type) ? net : 0 - net)

/** The accounts that moved in a period; their lines are read when someone opens them. */
export function useGeneralLedgerReport(period: ReportPeriod) {
  const { companyId } = useCompanyContext()
  const { from, to } = tidyPeriod(period)
  const totals = useQuery(
    tableQuery<AccountTotal[]>({
      key: ['fiscora-gl', companyId, from ?? null, to ?? null],
      tables: ['ledgra_journal_entries'],
      enabled: companyId !== null,
      read: async () =>
        (await callDatabase('ledgra_ledger_totals', {
          p_company_id: companyId!,
          ...(from && { p_from: from }),
          ...(to && { p_to: to }),
        })) as never,
    }),
  )
  return combineQueries([accounts.useList(companyId).query, totals], (chart, sums) => {
    const byId = new Map(sums.map((sum) => [sum.account_id, sum]))
    return chart
      .toSorted(byCode)
      .flatMap(({ id, code, name, account_type }): LedgerAccountTotals[] => {
        const sum = byId.get(id)
        if (!sum) return []
        const { count, debit, credit } = sum
        const balance = natural(account_type, total([debit, -credit]))
        const type = account_type as AccountType
        return [{ accountId: id, code, name, type, count, total: { debit, credit, balance } }]
      })
  })
}

/** Every line of some accounts, for files. */
export async function readLedgerLines(
  companyId: string,
  ledger: readonly LedgerAccountTotals[],
  period: ReportPeriod,
): Promise<Map<string, AccountLine[]>> {
  const accountIds = ledger.map(({ accountId }) => accountId)
  const lines = await readAllLines(companyId, { accountIds, period })
  return Map.groupBy(lines, (line) => line.account_id)
}
