/*
 * Builds one line per row of the fully diluted cap table and adds how far that holder's options
 * have vested. Outstanding grants are first grouped by the row they belong to, then each row picks
 * up its group by id. Shares and percentages come straight from the table; only the vesting is
 * worked out here, as of the day passed in.
 */
import type { Day } from '#lib/day.ts'
import type { Capital } from '#lib/equity/capital.ts'
import { allRows } from '#lib/equity/fullyDiluted.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { grantVesting } from '#lib/grants/vesting.ts'
import { sum, toNumber } from '#lib/number.ts'

export interface HolderVesting {
  vestedPercent: number
  cliffMonths?: number
  totalMonths?: number
}

export interface HolderLine {
  id: string
  name: string
  type: string
  shares: number
  /** Of all shares, options included. */
  percent: number
  /** Only for those with options. */
  vesting?: HolderVesting
}

/** Everyone with a part of the company, options and the pool included. */
export function holderLines({ table, grants }: Capital, today: Day): HolderLine[] {
  // Tries the shareholder's row, then a row for the grant itself, and last the bare grant id. A
  // key that is no row's id is never looked up below.
  const own = Map.groupBy(
    grants.filter(isOutstanding),
    (grant) =>
      table.rowIdOf(grant.shareholder_id ?? grant.id) ?? table.rowIdOf(grant.id) ?? grant.id,
  )
  return allRows(table).map(({ id, name, type, totalSecurities, fullyDilutedPct }) => {
    const held = own.get(id) ?? []
    // Summed before dividing, so larger grants weigh more: 30,000 of 40,000 and 0 of 10,000 vested
    // make 60 percent, not the average of 75 and 0.
    const granted = sum(held.map((grant) => toNumber(grant.shares_granted)))
    const vested = sum(held.map((grant) => grantVesting(grant, today).vestedShares))
    const [first] = held
    // With nothing granted, vesting is left out, which also avoids dividing by zero.
    return {
      id,
      name,
      type,
      shares: totalSecurities,
      percent: fullyDilutedPct,
      ...(granted > 0 && {
        vesting: {
          vestedPercent: Math.round((vested / granted) * 100),
          // Of several grants, each has its own.
          cliffMonths: held.length === 1 ? (first?.cliff_months ?? undefined) : undefined,
          totalMonths: held.length === 1 ? (first?.vesting_period_months ?? undefined) : undefined,
        },
      }),
    }
  })
}
