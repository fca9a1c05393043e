import type { Day } from '#lib/day.ts'
import { allRows } from '#lib/equity/fullyDiluted.ts'
import { prepareSale, saleStages } from '#lib/equity/waterfall/sale.ts'
import { toWaterfallClass } from '#lib/equity/waterfall/waterfall.ts'
import { roundTo, sum } from '#lib/number.ts'
import type { Capital } from '../capital.ts'

export interface ExitPayout {
  name: string
  shares: number
  payout: number
  perShare: number
  /** Null where nothing was invested. */
  returnMultiple: number | null
  /** "preferred" for a class, "pool" for the options, else the kind of holder. */
  type: string
}

export interface ExitResult {
  /** The largest first. */
  payouts: ExitPayout[]
  totalDistributed: number
  pricePerShare: number
  exitVal: number
  totalLiqPref: number
  fullyDilutedShares: number
}

export const perShareOf = (amount: number, shares: number): number =>
  shares > 0 ? amount / shares : 0

/** One person's payout, over all that they hold. */
export interface PersonPayout extends ExitPayout {
  id: string
}

interface PaidExit extends ExitResult {
  payouts: PersonPayout[]
}

/**
 * What a sale brings everybody, to the smallest unit of the currency. Who holds what is gathered
 * once, for as many prices as someone tries.
 */
export function prepareExit(
  capital: Capital,
  today: Day,
  digits = 2,
): (exitValue: number) => PaidExit | undefined {
  const { table, shareClasses } = capital
  const expenses = { bankerFeePct: 0, escrowHoldbackPct: 0 }
  const stages = saleStages(capital, shareClasses.map(toWaterfallClass), today)
  const { holders: lines, payAt } = prepareSale(stages, expenses, digits)

  const types = new Map(allRows(table).map(({ id, type }) => [id, type]))
  const positions = Map.groupBy(lines.keys(), (position) => {
    const { id } = lines[position]!
    return table.rowIdOf(id) ?? id
  })
  const people = [...positions].map(([id, own]) => {
    const { name, type } = lines[own[0]!]!
    return {
      id,
      name,
      type: types.get(id) ?? type,
      invested: sum(own.map((position) => lines[position]!.investedAmount)),
      positions: own,
    }
  })

  return (exitValue) => {
    if (!(exitValue > 0) || lines.length === 0) return undefined
    const { shareholderPayouts, classPayout, totalDistributed } = payAt(exitValue)
    const payouts = people.map(({ positions: own, invested, ...person }): PersonPayout => {
      const paid = own.map((position) => shareholderPayouts[position]!)
      const payout = roundTo(sum(paid.map((line) => line.payout)), digits)
      const shares = sum(paid.map((line) => line.shares))
      return {
        ...person,
        shares,
        payout,
        perShare: perShareOf(payout, shares),
        returnMultiple: invested > 0 ? payout / invested : null,
      }
    })
    return {
      payouts: payouts.sort((a, b) => b.payout - a.payout),
      totalDistributed,
      pricePerShare: perShareOf(exitValue, table.fullyDilutedShares),
      exitVal: exitValue,
      // What is really paid as a preference: classes that convert give theirs up.
      totalLiqPref: sum(classPayout.map(({ liquidationPref }) => liquidationPref)),
      fullyDilutedShares: table.fullyDilutedShares,
    }
  }
}
