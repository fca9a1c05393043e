import { allRows, type FullyDilutedRow } from '#lib/equity/fullyDiluted.ts'
import { holderType } from '#lib/equity/holders.ts'
import { type OwnershipEntry, ownershipBreakdown } from '#lib/equity/ownership.ts'
import { percentOfWhole, sum } from '#lib/number.ts'
import type { Capital } from '../parts/useCapTable.ts'

export type Grouping = 'holder' | 'class' | 'type'

/** A part of the company, for a chart and its legend. */
export interface Slice {
  id: string
  name: string
  securities: number
  percentage: number
  /** The kind of holder, where the slice is one. */
  type?: string
  /** Shares that nobody has been granted yet. */
  isPool?: boolean
  /** All the smaller holders together. */
  isRest?: boolean
  /** The row of the cap table that the slice stands for, where it is a holder's. */
  rowId?: string
}

const namedHolders = 10
const poolName = 'Available option pool'

const fromEntry = ({ id, name, shares, percentage }: OwnershipEntry): Slice => ({
  id: id ?? name,
  name,
  securities: shares,
  percentage,
  rowId: id,
})

const fromRow = ({ id, name, type, totalSecurities, fullyDilutedPct }: FullyDilutedRow): Slice => ({
  id,
  name,
  securities: totalSecurities,
  percentage: fullyDilutedPct,
  type,
  ...(type === 'pool' ? { isPool: true } : { rowId: id }),
})

/** Who holds the issued shares. A person with several holdings is one holder. */
export function issuedSlices(capital: Capital, groupBy: Grouping): Slice[] {
  const { table, shareholders, shareClasses } = capital
  const totalShares = table.issuedShares
  if (groupBy !== 'holder') {
    return ownershipBreakdown(shareholders, shareClasses, { groupBy, totalShares })
      .filter(({ shares }) => shares > 0)
      .map(fromEntry)
  }
  const holders = allRows(capital.table).filter(({ outstandingShares }) => outstandingShares > 0)
  const types = new Map(holders.map(({ id, type }) => [id, type]))
  const people = holders.map((row) => ({ ...row, shares: row.outstandingShares }))
  return ownershipBreakdown(people, shareClasses, { groupBy, totalShares }).map((entry) => ({
    ...fromEntry(entry),
    type: types.get(entry.id ?? ''),
    isRest: !entry.id,
  }))
}

/** Who owns the company once every right to shares is used; the free pool comes last. */
export function dilutedSlices(capital: Capital, groupBy: Grouping): Slice[] {
  if (groupBy === 'class') return dilutedByClass(capital)
  const slices = allRows(capital.table)
    .map(fromRow)
    .sort((a, b) => b.securities - a.securities)
  const pool = slices.filter(({ isPool }) => isPool)
  const holders = slices.filter(({ isPool }) => !isPool)
  if (groupBy === 'type') {
    const types = Map.groupBy(holders, ({ type = '' }) => typeLabel(type))
    const sums = [...types].map(([name, own]) => sumOf(name, own))
    return [...sums.sort((a, b) => b.securities - a.securities), ...pool]
  }
  // One more holder takes no more room than "Others (1)".
  const others = holders.length > namedHolders + 1 ? holders.splice(namedHolders) : []
  return [
    ...holders,
    ...(others.length > 0 ? [{ ...sumOf(`Others (${others.length})`, others), isRest: true }] : []),
    ...pool,
  ]
}

/** People without shares are known by the right they hold. */
function typeLabel(type: string): string {
  if (type === 'option') return 'Option holders'
  if (type === 'warrant') return 'Warrant holders'
  return holderType(type)?.label ?? type
}

const sumOf = (name: string, parts: Slice[]): Slice => ({
  id: name,
  name,
  securities: sum(parts.map(({ securities }) => securities)),
  percentage: sum(parts.map(({ percentage }) => percentage)),
})

function dilutedByClass({ table, shareholders, shareClasses, grants, warrants, safes }: Capital) {
  const { sharesOf, fullyDilutedShares: totalShares } = table
  const sumOfAll = (records: { id: string }[]) => sum(records.map(({ id }) => sharesOf(id)))
  const slice = (name: string, securities: number): Slice => ({
    id: name,
    name,
    securities,
    percentage: percentOfWhole(securities, totalShares),
  })
  const pool = table.groups.find(({ key }) => key === 'pool')?.subtotal.totalSecurities ?? 0
  return [
    ...ownershipBreakdown(
      shareholders.map((holder) => ({ ...holder, shares: sharesOf(holder.id) })),
      shareClasses,
      {
        groupBy: 'class',
        totalShares,
        warrantShares: sumOfAll(warrants),
        warrantCount: warrants.filter(({ id }) => sharesOf(id) > 0).length,
      },
    ).map(fromEntry),
    slice('Options', sumOfAll(grants)),
    slice('Converted SAFEs and notes', sumOfAll(safes)),
    { ...slice(poolName, pool), isPool: true },
  ].filter(({ securities }) => securities > 0)
}
