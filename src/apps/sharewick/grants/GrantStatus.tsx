import type { Day } from '#lib/day.ts'
import { isClosed } from '#lib/grants/grant.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { StoredStatus } from '../parts/StoredStatus.tsx'
import { grantStatuses } from './grantWords.ts'
import type { TermedGrant } from './useGrantBook.ts'

/** What has come of a grant, not only what was last written down. */
export function statusOf(grant: TermedGrant, today: Day): string {
  const { status, termination_date: left } = grant
  if (status === 'canceled') return 'cancelled'
  if (isClosed(grant) || status === 'exercised') return status
  if (left && left <= today) return 'terminated'
  const isRunning = status === 'accepted' || status === 'vesting'
  return isRunning && grantVesting(grant, today).fullyVested ? 'fully_vested' : status
}

export function GrantStatus({ grant, today }: { grant: TermedGrant; today: Day }) {
  return (
    <StoredStatus
      status={statusOf(grant, today)}
      words={grantStatuses}
      archived={grant.archived_at !== null}
    />
  )
}
