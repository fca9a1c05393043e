import type { Database } from '../database.generated.ts'
import { type Day, utcToday } from '../day.ts'
import type { ValidationIssue } from './issue.ts'

export type PeriodLock = Database['public']['Tables']['ledgra_period_locks']['Row']
type LockedPeriod = Pick<PeriodLock, 'lock_through_date' | 'is_active'>

/** The active lock that reaches furthest. */
export const getActiveLock = <Lock extends LockedPeriod>(
  locks: readonly Lock[],
): Lock | undefined =>
  locks
    .filter(({ is_active }) => is_active)
    .reduce<Lock | undefined>(
      (last, lock) => (last && last.lock_through_date >= lock.lock_through_date ? last : lock),
      undefined,
    )

interface LockRequest {
  lock_through_date: string
  existing: readonly LockedPeriod[]
  /** In UTC, as the database counts. */
  today?: Day
}

export function validateLockRequest({
  lock_through_date: through,
  existing,
  today = utcToday(),
}: LockRequest): ValidationIssue[] {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(through)) {
    return [{ code: 'invalid_date', message: 'Pick a valid lock-through date.' }]
  }
  const issues: ValidationIssue[] = []
  if (through > today) {
    issues.push({ code: 'future_date', message: 'Lock-through date cannot be in the future.' })
  }
  const active = getActiveLock(existing)
  if (active && through <= active.lock_through_date) {
    issues.push({
      code: 'before_existing_lock',
      message: `Books are already locked through ${active.lock_through_date}. New lock must be later.`,
    })
  } else if (active) {
    issues.push({
      code: 'duplicate_active',
      message: 'Unlock the existing period before creating a new one to avoid overlapping locks.',
    })
  }
  return issues
}
