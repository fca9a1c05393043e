import { type CsvCell, type CsvStyle, writeCsv } from '#lib/csv.ts'
import { percentOfWhole, roundTo, sum } from '#lib/number.ts'
import type { PoolGrant } from './poolGrants.ts'
import type { PoolComparisonRow } from './poolThresholds.ts'
import type { GroupBy, PoolUtilizationRow } from './poolUtilization.ts'
import type { PoolVestingRow } from './poolVesting.ts'

const style: CsvStyle = { byteOrderMark: true, lineEnd: '\r\n' }
const percent = (value: number) => roundTo(value, 4).toFixed(4)

/** The total stands apart, and only where there is more than one row to add up. */
const withTotal = (rows: CsvCell[][], total: CsvCell[]): CsvCell[][] =>
  rows.length > 1 ? [...rows, [], ['Total', ...total]] : rows

const totalOf = <Row>(rows: readonly Row[], figure: (row: Row) => number) => sum(rows.map(figure))

/** Each pool has its own size; rows of any other grouping all carry that of the pools together. */
const wholeOf = (authorized: readonly number[], groupBy: GroupBy): number =>
  groupBy === 'pool' ? sum(authorized) : Math.max(0, ...authorized)

export function buildGrantsCsv(
  grants: readonly (PoolGrant & { recipient_email?: string | null })[],
): string {
  const head = [
    'Grantee',
    'Email',
    'Pool ID',
    'Grant Date',
    'Shares Granted',
    'Shares Exercised',
    'Status',
    'Strike Price',
  ]
  const rows = grants.map((grant) => [
    grant.recipient_name,
    grant.recipient_email,
    grant.share_class_id,
    grant.grant_date,
    grant.shares_granted,
    grant.shares_exercised,
    grant.status,
    grant.strike_price,
  ])
  return writeCsv([head, ...rows], { ...style, quoteAll: true })
}

export function buildPoolTotalsCsv(rows: readonly PoolUtilizationRow[], groupBy: GroupBy): string {
  const authorized = wholeOf(
    rows.map((row) => row.authorized),
    groupBy,
  )
  const granted = totalOf(rows, (row) => row.granted)
  return writeCsv(
    [
      ['Pool', 'Authorized', 'Granted', 'Exercised', 'Available', 'Utilization %'],
      ...withTotal(
        rows.map((row) => [
          row.name,
          row.authorized,
          row.granted,
          row.exercised,
          row.available,
          percent(row.utilizationPct),
        ]),
        [
          authorized,
          granted,
          totalOf(rows, (row) => row.exercised),
          Math.max(0, authorized - granted),
          percent(percentOfWhole(granted, authorized)),
        ],
      ),
    ],
    style,
  )
}

/** Shares whose vesting nobody knows get a column of their own, in files that have any. */
export function buildPoolBreakdownCsv(rows: readonly PoolVestingRow[]): string {
  const hasUnknown = rows.some((row) => row.unknown > 0)
  const cells = (row: Omit<PoolVestingRow, 'id' | 'name'>): CsvCell[] => [
    row.authorized,
    row.vestedExercised,
    row.vestedUnexercised,
    row.unvested,
    row.granted,
    Math.max(0, row.authorized - row.granted),
    ...(hasUnknown ? [row.unknown] : []),
  ]
  const total = cells({
    authorized: totalOf(rows, (row) => row.authorized),
    vestedExercised: totalOf(rows, (row) => row.vestedExercised),
    vestedUnexercised: totalOf(rows, (row) => row.vestedUnexercised),
    unvested: totalOf(rows, (row) => row.unvested),
    unknown: totalOf(rows, (row) => row.unknown),
    granted: totalOf(rows, (row) => row.granted),
  })
  return writeCsv(
    [
      [
        'Pool',
        'Authorized',
        'Vested (Exercised)',
        'Vested (Unexercised)',
        'Unvested',
        'Granted',
        'Available',
        ...(hasUnknown ? ['Vesting Unknown'] : []),
      ],
      ...withTotal(
        rows.map((row) => [row.name, ...cells(row)]),
        total,
      ),
    ],
    style,
  )
}

export function buildPoolComparisonCsv(
  rows: readonly PoolComparisonRow[],
  [labelA, labelB]: readonly [string, string],
  groupBy: GroupBy,
): string {
  const figures = ['Authorized', 'Granted', 'Utilization %']
  const authorizedA = wholeOf(
    rows.map((row) => row.authorizedA),
    groupBy,
  )
  const authorizedB = wholeOf(
    rows.map((row) => row.authorizedB),
    groupBy,
  )
  const grantedA = totalOf(rows, (row) => row.grantedA)
  const grantedB = totalOf(rows, (row) => row.grantedB)
  const pctA = percentOfWhole(grantedA, authorizedA)
  const pctB = percentOfWhole(grantedB, authorizedB)
  return writeCsv(
    [
      [
        'Pool',
        ...figures.map((figure) => `${figure} (${labelA})`),
        ...figures.map((figure) => `${figure} (${labelB})`),
        'Δ Shares',
        'Δ %',
      ],
      ...withTotal(
        rows.map((row) => [
          row.name,
          row.authorizedA,
          row.grantedA,
          percent(row.utilizationPctA),
          row.authorizedB,
          row.grantedB,
          percent(row.utilizationPctB),
          row.deltaShares,
          percent(row.deltaPct),
        ]),
        [
          authorizedA,
          grantedA,
          percent(pctA),
          authorizedB,
          grantedB,
          percent(pctB),
          grantedB - grantedA,
          percent(pctB - pctA),
        ],
      ),
    ],
    style,
  )
}
