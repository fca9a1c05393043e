import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { readDay } from '#lib/day.ts'
import { type PeriodLock, validateLockRequest } from '#lib/ledger/periodLocks.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'

const periodLocks = defineRecords({
  table: 'ledgra_period_locks',
  key: 'fiscora-period-locks',
  scope: 'company_id',
  order: [
    ['lock_through_date', 'desc'],
    ['locked_at', 'desc'],
  ],
  messages: { added: 'Period locked', updated: 'Unlocked' },
  alsoChanges: ['ledgra_audit_log'],
})

interface LockInput {
  lock_through_date: string
  reason?: string
  notes?: string
}

/** The closings of the company that is open, and how to close and open its books. */
export function usePeriodLocks() {
  const { companyId } = useCompanyContext()
  const { rows: locks, isLoading, query } = periodLocks.useList(companyId)
  return {
    locks,
    isLoading,
    query,
    lock: async ({ lock_through_date, reason, notes }: LockInput): Promise<void> => {
      if (!companyId) throw new Error('No company')
      const [issue] = validateLockRequest({ lock_through_date, existing: locks })
      if (issue) throw new Error(issue.message)
      await periodLocks.add({
        company_id: companyId,
        lock_through_date,
        reason: reason?.trim() || null,
        notes: notes?.trim() || null,
      })
    },
    unlock: (id: string) => periodLocks.update({ id, is_active: false }),
  }
}

const lockOn = (companyId: string | null, date: string) =>
  tableQuery<PeriodLock | null>({
    key: ['fiscora-period-lock', companyId, date],
    tables: ['ledgra_period_locks'],
    enabled: companyId !== null && readDay(date) === date,
    read: async () => {
      const [lock] = await callDatabase('ledgra_active_period_lock', {
        p_company_id: companyId!,
        p_date: date,
      })
      return lock ?? null
    },
  })

/** Whether the books are closed on a day. */
export function useActivePeriodLock(date: string) {
  const { companyId } = useCompanyContext()
  const { data: lock = null, isLoading } = useQuery(lockOn(companyId, date))
  return { lock, isLocked: lock !== null, isLoading, reason: lock?.reason ?? null }
}

/** Whether the user may post into a closed period, after having been asked. */
export const mayOverrideLock = (companyId: string): Promise<boolean> =>
  callDatabase('ledgra_may_override_lock', { p_company_id: companyId })
