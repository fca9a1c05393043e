/**
 * A preferred class pays back what was paid for its shares. SAFEs and notes convert at prices of their
 * own, so what they turn into is a series of its own for each price, with the same rights otherwise.
 */
import { dividedBy, exact, times, toDecimal } from '#lib/fraction.ts'
import { nameKey } from '#lib/text.ts'
import type { CapTableDraft, ShareClassWrite } from './capTablePlan.ts'
import type { WaterfallClassRow } from './waterfall/waterfall.ts'

/** "Series A Preferred" has the series "Series A-1 Preferred". */
export function seriesName(name: string, number: number): string {
  const [, series = name, kind = ''] = /^(.*?)(\s+pref.*)?$/i.exec(name.trim()) ?? []
  return `${series}-${number}${kind}`
}

/** A price per share that gives the amount back to the cent, with no more decimals than that takes. */
export function issuePrice(amount: number, shares: number): number {
  const exactly = dividedBy(exact(amount), exact(shares))
  for (let digits = 4; digits < 15; digits++) {
    const price = toDecimal(exactly, digits)
    if (toDecimal(times(exact(price), exact(shares)), 2) === amount) return price
  }
  return toDecimal(exactly)
}

/** Shares that are sold at one price, and what is paid for them all. */
export interface PricedShares {
  price: number
  shares: number
  paid: number
}

/**
 * The series that takes such shares: one that a round left empty when it was opened again, or a new one
 * beside the class that the round sells, authorized for exactly these.
 */
export function addSeries(
  draft: CapTableDraft,
  main: ShareClassWrite,
  rights: WaterfallClassRow | undefined,
  { price, shares, paid }: PricedShares,
  /** The series that the round has filled already. */
  filled: ReadonlySet<string>,
): ShareClassWrite {
  const byName = new Map(draft.shareClasses.map((row) => [nameKey(row.name), row]))
  let number = 1
  const next = () => byName.get(nameKey(seriesName(main.name, number)))
  const isTaken = (row: ShareClassWrite) => row.issued_shares > 0 || filled.has(row.id)
  for (let row = next(); row && isTaken(row); row = next()) number += 1
  const prices = { authorized_shares: shares, ...pricesOf({ price, shares, paid }) }
  const empty = next()
  if (empty) {
    draft.change(empty, prices)
    return empty
  }
  return draft.addClass({
    seniority: main.seniority,
    ...rightsOf(rights),
    ...prices,
    name: seriesName(main.name, number),
    class_type: main.class_type,
    issued_shares: 0,
  })
}

/** What a series stands at in which these shares are all that were sold. */
export function pricesOf({ price, shares, paid }: PricedShares) {
  const cost = issuePrice(paid, shares)
  return { price_per_share: price, original_issue_price: cost, conversion_price: cost }
}

const rightsOf = (row: WaterfallClassRow | undefined) =>
  row && {
    votes_per_share: row.votes_per_share,
    liquidation_preference: row.liquidation_preference,
    participation_type: row.participation_type,
    is_participating: row.is_participating,
    participation_cap: row.participation_cap,
    seniority: row.seniority,
    anti_dilution: row.anti_dilution,
  }
