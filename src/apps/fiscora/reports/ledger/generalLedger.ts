import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { addDays, type Day } from '#lib/day.ts'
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
  /** Debits less credits of everything before the period, for what a balance sheet carries on. */
  opening: number
  total: { debit: number; credit: number; balance: number }
}

export const accountTitle = ({ code, name }: { code: string | null; name: string }): string =>
  [code, name].filter(Boolean).join(' — ')

/** A balance in the account's natural sign, from debits less credits. */
export const natural = (type: string, net: number): number => (isDebitNormal(type) ? net : 0 - net)

const none: AccountTotal[] = []

const accountTotals = (companyId: string | null, from?: Day, to?: Day) =>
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
  })

/** The accounts that moved in a period; their lines are read when someone opens them. */
export function useGeneralLedgerReport(period: ReportPeriod) {
  const { companyId } = useCompanyContext()
  const { from, to } = tidyPeriod(period)
  const totals = useQuery(accountTotals(companyId, from, to))
  const before = useQuery(
    accountTotals(from ? companyId : null, undefined, from && addDays(from, -1)),
  )
  const earlier = from ? before : { ...before, data: none }
  const { query } = accounts.useList(companyId)
  return combineQueries([query, totals, earlier], (chart, sums, past) => {
    const byId = new Map(sums.map((sum) => [sum.account_id, sum]))
    const pastById = new Map(past.map((sum) => [sum.account_id, sum]))
    return chart
      .toSorted(byCode)
      .flatMap(({ id, code, name, account_type }): LedgerAccountTotals[] => {
        const sum = byId.get(id)
        if (!sum) return []
        const { count, debit, credit } = sum
        const type = account_type as AccountType
        const old = type === 'revenue' || type === 'expense' ? undefined : pastById.get(id)
        const opening = old ? total([old.debit, -old.credit]) : 0
        const balance = natural(type, total([opening, debit, -credit]))
        return [
          { accountId: id, code, name, type, count, opening, total: { debit, credit, balance } },
        ]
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
