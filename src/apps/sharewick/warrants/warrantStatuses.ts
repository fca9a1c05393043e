import { localToday } from '#lib/day.ts'
import { openWarrantShares } from '#lib/equity/fullyDiluted.ts'
import type { StatusWords } from '../parts/StoredStatus.tsx'
import type { Warrant } from '../records/warrants.ts'

export const warrantStatuses: StatusWords = {
  outstanding: { label: 'Outstanding', tone: 'primary' },
  partially_exercised: { label: 'Partly exercised', tone: 'warning' },
  exercised: { label: 'Exercised', tone: 'success' },
  expired: { label: 'Expired', tone: 'neutral' },
  cancelled: { label: 'Cancelled', tone: 'neutral' },
}

export const exerciseTypes = [
  { value: 'cash', label: 'For cash' },
  { value: 'net', label: 'Net exercise' },
]

/** Shares that can still be bought. */
export const remaining = ({
  shares,
  shares_exercised,
}: Pick<Warrant, 'shares' | 'shares_exercised'>) => Math.max(0, shares - shares_exercised)

/** Nobody has to mark a warrant as expired for it to be so. */
export function statusToday(warrant: Warrant): string {
  const ranOut = remaining(warrant) > 0 && openWarrantShares(warrant, localToday()) === 0
  return ranOut && warrant.status !== 'cancelled' && !warrant.archived_at
    ? 'expired'
    : warrant.status
}
