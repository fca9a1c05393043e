import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { type LedgerAccount, moveMistake } from '#lib/ledger/accounts.ts'
import type { TemplateRow } from '#lib/ledger/accountTemplates.ts'

export const accounts = defineRecords({
  table: 'ledgra_accounts',
  key: 'fiscora-accounts',
  scope: 'company_id',
  order: [
    ['code', 'asc'],
    ['name', 'asc'],
  ],
  messages: { added: 'Account created', updated: 'Account saved', removed: 'Account deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

const accountsOf = (companyId: string) =>
  queryClient.fetchQuery({ ...accounts.list(companyId), staleTime: 0 })

/** The company's account of a code, archived or not. */
export async function findAccountByCode(
  companyId: string,
  code: string,
): Promise<LedgerAccount | undefined> {
  const wanted = code.trim().toLowerCase()
  return (await accountsOf(companyId)).find((each) => each.code?.trim().toLowerCase() === wanted)
}

/** The database says why an account has to stay. */
export async function deleteAccount(chart: readonly LedgerAccount[], id: string): Promise<void> {
  if (!chart.some((account) => account.id === id)) throw new Error('Account not found')
  await accounts.remove(id)
}

export async function reparentAccount(
  chart: readonly LedgerAccount[],
  { id, newParentId = null }: { id: string; newParentId?: string | null },
): Promise<void> {
  const mistake = moveMistake(chart, id, newParentId)
  if (mistake) throw new Error(mistake)
  const account = chart.find((each) => each.id === id)
  if ((account?.parent_account_id ?? null) === newParentId) return
  await accounts.update({ id, parent_account_id: newParentId })
}

interface TemplateImport {
  companyId: string
  templateKey: string
  rows: readonly TemplateRow[]
}

/** Brings the accounts of a planned starter chart into the company's, all or none. */
export async function applyAccountTemplate({ companyId, rows }: TemplateImport) {
  const chart = await accountsOf(companyId)
  const byId = new Map(chart.map((account) => [account.id, account]))
  const taken = rows.filter(({ existingId, resolution }) => !existingId || resolution === 'replace')
  const records = taken.map((row) => {
    const { code, is_system = false, description = null, ...account } = row.account
    const own = byId.get(row.existingId ?? '')
    return {
      id: own?.id ?? crypto.randomUUID(),
      company_id: companyId,
      code: own?.code ?? code,
      ...account,
      is_system,
      description,
      is_active: own?.is_active ?? true,
      opening_balance: own?.opening_balance ?? 0,
      position: own?.position ?? chart.length + rows.indexOf(row),
    }
  })
  if (records.length > 0) {
    await write({
      // One statement, so that a refused account leaves no half of a chart behind.
      run: async () => dataOf(await supabase.from('ledgra_accounts').upsert(records).select('id')),
      changes: ['ledgra_accounts', 'ledgra_audit_log'],
    })
  }
  const replaced = taken.filter(({ existingId }) => existingId).length
  return { added: taken.length - replaced, replaced, skipped: rows.length - taken.length }
}

/** Nobody changes the chart while it is locked; the audit trail keeps the reason. */
export async function setCoaLock(
  companyId: string | null,
  { locked, reason }: { locked: boolean; reason: string },
): Promise<void> {
  if (!companyId) throw new Error('No active company')
  if (!reason.trim()) throw new Error('A reason is required')
  await write({
    run: () =>
      callDatabase('ledgra_set_coa_lock', {
        p_company_id: companyId,
        p_locked: locked,
        p_reason: reason.trim(),
      }),
    changes: ['ledgra_company_locks', 'ledgra_audit_log'],
    success: `Chart of Accounts ${locked ? 'locked' : 'unlocked'}`,
    failure: 'Failed to update lock',
  })
}
