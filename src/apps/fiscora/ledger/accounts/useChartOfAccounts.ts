import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { validateAccountDraft } from '#lib/ledger/accounts.ts'
import { roundTo } from '#lib/number.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { ledgerSums } from '../sums.ts'
import {
  accounts,
  applyAccountTemplate,
  deleteAccount,
  reparentAccount,
  setCoaLock,
} from './accounts.ts'

const liveTables = ['ledgra_accounts', 'ledgra_company_locks', 'ledgra_period_locks'] as const

/** The accounts of the company that is open, their balances, and what can be done with them. */
export function useChartOfAccounts() {
  const { companyId } = useCompanyContext()
  const { rows, query, isLoading } = accounts.useList(companyId)
  const sums = useQuery(ledgerSums(companyId))
  useLiveRows(liveTables, 'company_id', companyId)

  /** Debits less credits, whatever the account's own side is. */
  const balances = useMemo(
    () =>
      new Map(sums.data?.map((sum) => [sum.account_id, roundTo(sum.debit - sum.credit, 3) + 0])),
    [sums.data],
  )
  return {
    companyId,
    accounts: rows,
    query,
    isLoading,
    balances,
    validateAccountDraft: (draft: Parameters<typeof validateAccountDraft>[1], id?: string) =>
      validateAccountDraft(rows, draft, id),
    deleteAccount: (id: string) => deleteAccount(rows, id),
    reparentAccount: (move: Parameters<typeof reparentAccount>[1]) => reparentAccount(rows, move),
    applyAccountTemplate,
  }
}

const lockOf = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-coa-lock', companyId],
    tables: ['ledgra_company_locks'],
    enabled: companyId !== null,
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_company_locks')
          .select()
          .eq('company_id', companyId!)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

export function useCoaLock() {
  const { companyId } = useCompanyContext()
  const { data: lock = null, isLoading } = useQuery(lockOf(companyId))
  return {
    lock,
    isLocked: lock?.coa_locked === true,
    isLoading,
    setLock: (change: Parameters<typeof setCoaLock>[1]) => setCoaLock(companyId, change),
  }
}
