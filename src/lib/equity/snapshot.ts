import type { Day } from '#lib/day.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { sum, toNumber } from '#lib/number.ts'
import type { FundingRound, OptionGrant, Shareholder } from './records.ts'

export interface SnapshotData {
  totalShares: number
  shareholders: { id: string; name: string; type: string; shares: number }[]
  rounds: { id: string; name: string; status: string; raised: number; valuation: number }[]
  grants: { id: string; recipient: string; status: string; granted: number; vested: number }[]
}

const isKept = (row: { archived_at?: string | null }) => !row.archived_at

/** The cap table as it stands on a day, in the form in which snapshots keep and compare it. */
export function snapshotData(
  shareholders: readonly Shareholder[],
  rounds: readonly FundingRound[],
  grants: readonly OptionGrant[],
  today: Day,
): SnapshotData {
  const holders = shareholders
    .filter(isKept)
    .map(({ id, name, type, shares }) => ({ id, name, type, shares: toNumber(shares) }))
  return {
    totalShares: sum(holders.map(({ shares }) => shares)),
    shareholders: holders,
    rounds: rounds.filter(isKept).map((round) => ({
      id: round.id,
      name: round.name,
      status: round.status,
      raised: toNumber(round.raised_amount),
      valuation: toNumber(round.post_money_valuation),
    })),
    grants: grants.filter(isKept).map((grant) => ({
      id: grant.id,
      recipient: grant.recipient_name ?? '',
      status: grant.status,
      granted: toNumber(grant.shares_granted),
      vested: grantVesting(grant, today).vestedShares,
    })),
  }
}

/** The company's own form for the names of snapshots that are taken by themselves. */
export const snapshotLabel = (format: string, event: string, day: Day): string =>
  format.replaceAll('{event}', event).replaceAll('{date}', day)
