/*
 * Prepares a company's option grants for display: grantsOf gives a row per outstanding grant plus
 * one for the rest of the pool, and milestonesOf gives the dated events around today. Both leave
 * the vesting arithmetic to grantVesting and plannedVests. Values rest on topPrice, asked once for
 * the present capital and once for that after the round. The day comes from the equity, not from
 * the clock.
 */
import { addMonths, type Day } from '#lib/day.ts'
import type { Capital } from '#lib/equity/capital.ts'
import type { OptionGrant } from '#lib/equity/records.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { grantVesting, plannedVests } from '#lib/grants/vesting.ts'
import { toNumber } from '#lib/number.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'

export interface FundraiseEquityGrant {
  id: string
  holder: string
  schedule: string
  /** "reserved" for what nobody was granted of the pool. */
  status: string
  totalShares: number
  vestedShares: number
  unvestedShares: number
  percentVested: number
  vestingStart?: Day
  cliffEnd?: Day
  vestingEnd?: Day
  strikePrice?: number
  /** What makes more of it vest at once. */
  acceleration?: string
  /** What all its shares are worth above their price, at the highest price so far, and at the round's. */
  currentValue?: number
  projectedValue?: number
}

/** The most that anybody paid for a share. */
function topPrice(capital: Capital | undefined): number | undefined {
  const sold = capital?.shareClasses.filter(
    (row) => row.class_type === 'preferred' && toNumber(row.issued_shares) > 0,
  )
  // Without a preferred class that has issued shares there is no price, and undefined keeps that
  // apart from a price of 0. Math.max on an empty list would give -Infinity.
  if (!sold?.length) return undefined
  return Math.max(...sold.map((row) => toNumber(row.original_issue_price ?? row.price_per_share)))
}

function accelerationOf({ single_trigger_pct, double_trigger_pct }: OptionGrant) {
  const triggers = [
    [single_trigger_pct, 'on a sale'],
    [double_trigger_pct, 'on a sale and dismissal'],
  ] as const
  // A trigger of 0 or none is dropped. A double trigger of 100 alone reads "100% on a sale and
  // dismissal"; with neither, the text is "None".
  const agreed = triggers.flatMap(([percent, when]) => (percent ? `${percent}% ${when}` : []))
  return agreed.join(', ') || 'None'
}

/** Every grant, the largest first, and what is left of the pool. */
export function grantsOf(
  { capital, today }: RoundEquity,
  afterRound: Capital | undefined,
): FundraiseEquityGrant[] {
  const [now, then] = [topPrice(capital), topPrice(afterRound)]
  const grants = capital.grants.filter(isOutstanding).map((grant): FundraiseEquityGrant => {
    const { vestedShares, unvestedShares, cliffDate } = grantVesting(grant, today)
    const totalShares = toNumber(grant.shares_granted)
    // A strike price of 0 is left out of the row further down, though worth still counts with it.
    const strike = toNumber(grant.strike_price)
    // Counts all shares of the grant, vested or not, and stops at zero when the strike price is
    // above the price. At 2.5 with a strike price of 0.4, 160,000 shares are worth 336,000.
    const worth = (price: number | undefined) =>
      price === undefined ? undefined : Math.max(0, price - strike) * totalShares
    const months = grant.vesting_period_months
    return {
      id: grant.id,
      holder: grant.recipient_name ?? 'Unnamed',
      schedule: months ? `${months} months, ${grant.vesting_schedule ?? 'monthly'}` : 'No schedule',
      status: 'active',
      totalShares,
      vestedShares,
      unvestedShares,
      percentVested: totalShares > 0 ? Math.round((vestedShares / totalShares) * 100) : 0,
      vestingStart: grant.vesting_start_date ?? grant.grant_date ?? undefined,
      cliffEnd: cliffDate,
      vestingEnd: plannedVests(grant).at(-1)?.vestDate,
      strikePrice: strike || undefined,
      acceleration: accelerationOf(grant),
      currentValue: worth(now),
      projectedValue: worth(then),
    }
  })
  const { reservedShares } = capital.table
  // The rest of the pool is added after sorting, so it stays last however large it is. The sort
  // works in place, but only on the array that map has just made.
  return [
    ...grants.sort((a, b) => b.totalShares - a.totalShares),
    ...(reservedShares > 0
      ? [
          {
            id: 'reserved',
            holder: 'Option pool',
            schedule: 'Not granted yet',
            status: 'reserved',
            totalShares: reservedShares,
            vestedShares: 0,
            unvestedShares: reservedShares,
            percentVested: 0,
          },
        ]
      : []),
  ]
}

export interface VestingMilestone {
  id: string
  date: Day
  event: string
  shares: number
  type: 'cliff' | 'vesting'
  /** By its day: what vests today has vested. */
  isCompleted: boolean
}

/** Cliffs, and the last day of each grant, from half a year back to two years ahead. */
export function milestonesOf({ capital, today }: RoundEquity): VestingMilestone[] {
  // Both ends count: an event 18 months ahead stays, one 7 months back goes.
  const [from, until] = [addMonths(today, -6), addMonths(today, 24)]
  return capital.grants
    .filter(isOutstanding)
    .flatMap((grant) => {
      const vests = plannedVests(grant)
      // Both are undefined for a grant without planned vests, which then adds no milestones. When
      // a single vest is first and last at once, the comparison below keeps it from being listed
      // twice.
      const [first, last] = [vests[0], vests.at(-1)]
      const holder = grant.recipient_name ?? 'Unnamed'
      const hasCliff = toNumber(grant.cliff_months) > 0
      // A grant gives at most one entry of each type, so its id together with the type makes a key
      // that stays unique among its milestones.
      return [
        ...(first && hasCliff
          ? [{ ...first, event: `${holder} reaches the cliff`, type: 'cliff' as const }]
          : []),
        ...(last && last !== first
          ? [{ ...last, event: `${holder} is fully vested`, type: 'vesting' as const }]
          : []),
      ].map(({ vestDate, shares, event, type }) => ({
        id: `${grant.id} ${type}`,
        date: vestDate,
        event,
        shares,
        type,
        isCompleted: vestDate <= today,
      }))
    })
    .filter(({ date }) => date >= from && date <= until)
    .sort((a, b) => (a.date < b.date ? -1 : 1))
}
