import { writeCsv } from '#lib/csv.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import type { FullyDilutedCapTable, FullyDilutedRow } from './fullyDiluted.ts'
import type { EquityTransaction, ShareClass, Shareholder } from './records.ts'

const fourDecimals = (value: number) => roundTo(value, 4).toFixed(4)

/** `ownershipPct` is the figure that the list shows for a holder. */
export function shareholdersCsv(
  shareholders: readonly Shareholder[],
  shareClasses: readonly Pick<ShareClass, 'id' | 'name'>[],
  ownershipPct: (holder: Shareholder) => number,
): string {
  const classNames = new Map(shareClasses.map(({ id, name }) => [id, name]))
  return writeCsv([
    ['Name', 'Email', 'Type', 'Shares', 'Ownership %', 'Invested', 'Share class'],
    ...shareholders.map((holder) => [
      holder.name,
      holder.email,
      holder.type,
      toNumber(holder.shares),
      fourDecimals(ownershipPct(holder)),
      toNumber(holder.invested_amount),
      classNames.get(holder.share_class_id ?? ''),
    ]),
  ])
}

export function transactionsCsv(
  transactions: readonly EquityTransaction[],
  shareholders: readonly Pick<Shareholder, 'id' | 'name'>[],
): string {
  const names = new Map(shareholders.map(({ id, name }) => [id, name]))
  // Readers of this file split its lines at every comma.
  const words = (text: string | null | undefined) => text?.replaceAll(',', ';')
  return writeCsv([
    ['Date', 'Type', 'Shareholder', 'Shares', 'Price/Share', 'Amount', 'Description'],
    ...transactions.map((transaction) => [
      new Date(transaction.created_at).toISOString().slice(0, 10),
      transaction.transaction_type,
      words(names.get(transaction.shareholder_id ?? '')),
      toNumber(transaction.shares),
      fourDecimals(toNumber(transaction.price_per_share)),
      toNumber(transaction.total_amount).toFixed(2),
      words(transaction.description),
    ]),
  ])
}

export function fullyDilutedCsv({ groups, total }: FullyDilutedCapTable): string {
  const figures = (row: FullyDilutedRow) => [
    row.totalSecurities,
    fourDecimals(row.fullyDilutedPct),
    fourDecimals(row.ownershipPct),
    fourDecimals(row.votingPct),
    row.outstandingShares,
    row.outstandingOptions,
    row.convertedShares,
  ]
  return writeCsv([
    [
      'Group',
      'Holder',
      'Total securities',
      'Fully diluted %',
      'Ownership %',
      'Voting %',
      'Outstanding shares',
      'Outstanding options',
      'As-converted shares',
    ],
    ...groups.flatMap(({ label, rows }) => rows.map((row) => [label, row.name, ...figures(row)])),
    ['Total', '', ...figures(total)],
  ])
}
