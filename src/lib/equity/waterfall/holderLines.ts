import { sum, toNumber } from '#lib/number.ts'
import type { Day } from '../../day.ts'
import { openGrantShares } from '../../grants/budgetUnits.ts'
import { allRows, type FullyDilutedCapTable, isPool, openWarrantShares } from '../fullyDiluted.ts'
import type {
  EquityTransaction,
  OptionGrant,
  ShareClass,
  Shareholder,
  Warrant,
} from '../records.ts'
import { sharesTakenBack } from '../reversals.ts'
import type { WaterfallHolder } from './waterfall.ts'

/** As a list shows it beside others: 0.5 is "0.50", and 0.0125 keeps its digits. */
const priceText = new Intl.NumberFormat('en-US', {
  minimumFractionDigits: 2,
  maximumFractionDigits: 6,
}).format

export interface HeldRecords {
  /** Knows which records are one person's. */
  table: FullyDilutedCapTable
  shareholders: readonly Shareholder[]
  shareClasses: readonly ShareClass[]
  grants: readonly (OptionGrant & { id: string })[]
  warrants: readonly Warrant[]
  /** What rounds issued, SAFEs and notes that became shares among it, and what was taken back. */
  roundEntries?: readonly EquityTransaction[]
}

/**
 * Rounds used to sell one class at two prices: the new money's, and that of the SAFEs that converted.
 * Finds the shares of a holding that were paid for at another price than the class's own.
 */
function findOwnPrices({ shareClasses, roundEntries = [] }: HeldRecords) {
  const prices = new Map(
    shareClasses
      .filter((one) => one.class_type === 'preferred')
      .map((one) => [one.id, toNumber(one.original_issue_price ?? one.price_per_share)]),
  )
  const takenBack = sharesTakenBack(roundEntries)
  const converted = roundEntries.filter(
    ({ id, transaction_type: type }) => type === 'conversion' && !takenBack.has(id),
  )
  const byHolder = Map.groupBy(converted, (entry) => entry.shareholder_id ?? '')

  return ({ id, share_class_id: classId, shares: held }: Shareholder) => {
    const price = prices.get(classId ?? '')
    let left = toNumber(held)
    return (byHolder.get(id) ?? []).flatMap((entry) => {
      const bought = toNumber(entry.shares)
      const shares = Math.min(left, bought)
      const issuePrice = toNumber(entry.total_amount) / bought
      const isOther = price && Math.abs(issuePrice / price - 1) > 0.001
      if (entry.share_class_id !== classId || !isOther || shares <= 0) return []
      left -= shares
      return [{ shares, issuePrice }]
    })
  }
}

/**
 * Who takes part in a sale: a line for what one person holds of one class, and one for their rights
 * to buy shares at one price. Rights of people who are there count whole, since a sale usually vests them.
 * SAFEs and notes have no shares yet and no line.
 */
export function holderLines(records: HeldRecords, today: Day): WaterfallHolder[] {
  const { table, shareholders, shareClasses, grants, warrants } = records
  const people = new Map(allRows(table).map((row) => [row.id, row.name]))
  const classIds = new Set(shareClasses.map(({ id }) => id))
  const common = shareClasses.find((one) => one.class_type === 'common' && !one.archived_at)?.id
  const pool = shareClasses.find(isPool)?.id ?? common
  const lines = new Map<string, WaterfallHolder>()
  const ownPrices = findOwnPrices(records)

  const add = (line: WaterfallHolder) => {
    const person = table.rowIdOf(line.id) ?? line.id
    const key = [person, line.shareClassId, line.type, line.strikePrice, line.issuePrice].join()
    const same = lines.get(key)
    if (same) {
      same.shares += line.shares
      same.investedAmount += line.investedAmount
    } else {
      lines.set(key, { ...line, name: people.get(person) ?? line.name })
    }
  }

  for (const holder of shareholders) {
    const shares = toNumber(holder.shares)
    if (holder.archived_at || shares <= 0) continue
    const line = {
      id: holder.id,
      name: holder.name,
      type: holder.type,
      shareClassId: holder.share_class_id ?? null,
    }
    const apart = ownPrices(holder)
    const rest = shares - sum(apart.map((lot) => lot.shares))
    const paidApart = sum(apart.map((lot) => lot.shares * lot.issuePrice))
    for (const lot of apart) add({ ...line, ...lot, investedAmount: lot.shares * lot.issuePrice })
    if (rest > 0) {
      const investedAmount = Math.max(0, toNumber(holder.invested_amount) - paidApart)
      add({ ...line, shares: rest, investedAmount })
    }
  }

  const addRight = (
    kind: string,
    right: { id: string; name: string; shares: number; classId: string | undefined },
    strike: unknown,
  ) => {
    if (right.shares <= 0) return
    const strikePrice = toNumber(strike)
    add({
      id: right.id,
      name: right.name,
      type: strikePrice > 0 ? `${kind} at ${priceText(strikePrice)}` : kind,
      shares: right.shares,
      shareClassId: right.classId ?? null,
      investedAmount: 0,
      strikePrice,
    })
  }
  const known = (id: string | null | undefined) => (id && classIds.has(id) ? id : undefined)
  for (const grant of grants) {
    const name = grant.recipient_name ?? 'Option holders'
    const classId = known(grant.share_class_id) ?? pool
    addRight(
      'option',
      { id: grant.id, name, shares: openGrantShares(grant, today), classId },
      grant.strike_price,
    )
  }
  for (const warrant of warrants) {
    const shares = openWarrantShares(warrant, today)
    const classId = known(warrant.share_class_id) ?? common
    addRight(
      'warrant',
      { id: warrant.id, name: warrant.holder_name, shares, classId },
      warrant.strike_price,
    )
  }
  return [...lines.values()]
}
