import { type Day, utcToday } from '#lib/day.ts'
import type { GroupBy, PoolUtilizationRow } from './poolUtilization.ts'

export type ViewMode = 'totals' | 'breakdown'

/** What the panel shows, as far as files are named after it. */
export interface PoolView {
  /** "all" or the id of one pool. */
  selectedPoolId: string
  rows: readonly Pick<PoolUtilizationRow, 'name'>[]
  /** The day of the figures; today without it. */
  cutoffISO?: Day
  /** The day that they are compared with. */
  compareISO?: Day
  groupBy: GroupBy
  viewMode: ViewMode
}

export const groupings: { value: GroupBy; label: string }[] = [
  { value: 'pool', label: 'Pool' },
  { value: 'planType', label: 'Plan type' },
  { value: 'grantYear', label: 'Grant year' },
  { value: 'status', label: 'Status' },
]

const labelOf = (groupBy: GroupBy) =>
  groupings.find(({ value }) => value === groupBy)?.label ?? groupBy

export const showsBreakdown = ({ viewMode, groupBy }: Pick<PoolView, 'viewMode' | 'groupBy'>) =>
  viewMode === 'breakdown' && groupBy === 'pool'

/** The two days of a comparison, as files and headings name them. */
export const stateLabels = ({
  cutoffISO,
  compareISO,
}: Pick<PoolView, 'cutoffISO' | 'compareISO'>) => [cutoffISO ?? 'now', compareISO ?? 'now'] as const

export function poolExportFileName(extension: string, view: PoolView, today = utcToday()): string {
  const { selectedPoolId, rows, cutoffISO, compareISO, groupBy } = view
  const scope =
    selectedPoolId === 'all' ? 'all-pools' : (rows[0]?.name ?? 'pool').replace(/[\s/]/g, '-')
  const parts = [
    `option-pool-utilization_${scope}`,
    groupBy !== 'pool' && `by-${groupBy}`,
    showsBreakdown(view) && 'breakdown',
    cutoffISO && `as-of-${cutoffISO}`,
    compareISO && `compare-${stateLabels(view).join('-vs-')}`,
    today,
  ]
  return `${parts.filter(Boolean).join('_')}.${extension}`
}

/** CSV files name the grouping first and a comparison last, so that they sort by what they hold. */
export function poolCsvFileName(view: PoolView, today?: string): string {
  const { selectedPoolId, rows, cutoffISO, groupBy, compareISO } = view
  const plain = { selectedPoolId, rows, cutoffISO, groupBy: 'pool', viewMode: 'totals' } as const
  const name = poolExportFileName('csv', plain, today)
  const grouped = groupBy === 'pool' ? name : name.replace('_', `_by-${groupBy}_`)
  return compareISO
    ? grouped.replace(/\.csv$/, `_compare-${stateLabels(view).join('-vs-')}.csv`)
    : grouped
}

/** What the figures of a file were filtered by, in one line. */
export function describePoolFilters(view: PoolView): string {
  const { selectedPoolId, rows, cutoffISO, compareISO, groupBy } = view
  const label = labelOf(groupBy)
  return [
    `Group: ${label}`,
    `As of: ${cutoffISO ?? 'today'}`,
    compareISO && `Compare vs: ${compareISO}`,
    `View: ${showsBreakdown(view) ? 'Breakdown' : 'Totals'}`,
    selectedPoolId === 'all'
      ? `Scope: All ${label.toLowerCase()}s (${rows.length})`
      : `Scope: ${rows[0]?.name ?? '—'}`,
  ]
    .filter(Boolean)
    .join(' · ')
}
