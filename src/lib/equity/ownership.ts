/*
 * Turns shareholders into chart slices, grouped by type, by class or by single holder. Archived
 * holders are dropped first; the rest are summed or listed, sorted largest first and measured
 * against the total that the caller passes in. That total is not compared with the slices, so they
 * need not add up to 100 %.
 */
import { percentOfWhole, sum, toNumber } from '#lib/number.ts'
import { holderType, withoutEmptied } from './holders.ts'
import type { ShareClass, Shareholder } from './records.ts'

export interface OwnershipEntry {
  /** Of the one holder whom the entry stands for. */
  id?: string
  name: string
  shares: number
  percentage: number
}

interface OwnershipOptions {
  groupBy: 'type' | 'class' | 'holder'
  /** The shares that make 100 %. */
  totalShares: number
  /** Shares that open warrants stand for, where the chart counts them, and how many warrants. */
  warrantShares?: number
  warrantCount?: number
}

type Holder = Omit<Shareholder, 'id'> & { id?: string }

const namedHolders = 10

/** The slices of the ownership chart. */
export function ownershipBreakdown(
  shareholders: readonly Holder[],
  shareClasses: readonly Pick<ShareClass, 'id' | 'name'>[],
  { groupBy, totalShares, warrantShares = 0, warrantCount = 0 }: OwnershipOptions,
): OwnershipEntry[] {
  const entry = (name: string, shares: number, id?: string): OwnershipEntry => ({
    id,
    name,
    shares,
    percentage: percentOfWhole(shares, totalShares),
  })
  const holders = withoutEmptied(shareholders.filter((holder) => !holder.archived_at))
  const warrants = warrantShares > 0 ? [entry(`Warrants (FD, ${warrantCount})`, warrantShares)] : []
  const largestFirst = (entries: OwnershipEntry[]) => entries.sort((a, b) => b.shares - a.shares)

  if (groupBy === 'holder') {
    const all = largestFirst(
      holders.map(({ id, name, shares }) => entry(name, toNumber(shares), id)),
    )
    // Splice shortens the list to its first ten in place and returns the remainder, which is empty
    // for ten holders or fewer, so no slice for others appears.
    const others = all.splice(namedHolders)
    const rest = sum(others.map(({ shares }) => shares))
    return [
      ...all,
      ...(rest > 0 ? [entry(`Others (${others.length})`, rest)] : []),
      ...(totalShares > 0 ? warrants : []),
    ]
  }

  const classNames = new Map(shareClasses.map(({ id, name }) => [id, name]))
  const nameOf = ({ type, share_class_id: classId }: Holder) => {
    if (groupBy === 'type') return holderType(type)?.label ?? type
    // An id that matches no class is told apart from having no class at all.
    return classId ? (classNames.get(classId) ?? 'Unknown') : 'Unclassified'
  }
  const sums = new Map<string, number>()
  for (const holder of holders) {
    const name = nameOf(holder)
    // Converted before adding, since a count may be a string and + would join the digits.
    sums.set(name, (sums.get(name) ?? 0) + toNumber(holder.shares))
  }
  // Here warrants are sorted in by size, whereas the list of holders keeps them last.
  return largestFirst([...[...sums].map(([name, shares]) => entry(name, shares)), ...warrants])
}
