/*
 * Shows the figures of each member in a table whose headings ask for another order. The table
 * keeps no state and doesn't sort: it draws the rows as they come, marks the column named in sort,
 * and reports a clicked column through onToggleSort. The caller holds the TeamSort, applies it
 * with sortStats and hands both back, so sortedStats and sort must belong together.
 */
import { ArrowDown, ArrowUp, Flame } from 'lucide-react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { cn } from '#core/ui/cn.ts'
import { writeFigure } from '#core/ui/notation.ts'
import type { MemberStats } from '#lib/deals/teamFigures.ts'
import { capitalize } from '#lib/text.ts'
import { Panel, toneOf } from '../analytics/Panel.tsx'
import { useShortMoney } from '../parts/money.ts'

/**
 * Each key must name a numeric field of MemberStats, because sortStats subtracts one value from
 * the other.
 */
export type SortKey =
  'totalPipelineValue' | 'wonRevenue' | 'openDeals' | 'winRate' | 'activitiesLogged'

export interface TeamSort {
  by: SortKey
  direction: 'asc' | 'desc'
}

/** Members with equal figures keep their order. */
export const sortStats = (stats: readonly MemberStats[], { by, direction }: TeamSort) =>
  stats.toSorted((a, b) => (direction === 'desc' ? b[by] - a[by] : a[by] - b[by]))

/**
 * Gives the order of the headings only. The cells of a row are written out by hand below in the
 * same order, so a column moved here must be moved there as well.
 */
const headers: [key: SortKey, label: string][] = [
  ['totalPipelineValue', 'Pipeline'],
  ['wonRevenue', 'Won Rev'],
  ['openDeals', 'Open'],
  ['winRate', 'Win Rate'],
  ['activitiesLogged', 'Activity'],
]

interface PerformanceBreakdownTableProps {
  /**
   * Already in the order to be shown; the number before each name is taken from the position in
   * this list.
   */
  sortedStats: readonly MemberStats[]
  sort: TeamSort
  /**
   * Gets the column alone; whether that turns the direction or starts a new order is for the
   * caller to decide.
   */
  onToggleSort: (key: SortKey) => void
}

export function PerformanceBreakdownTable(props: PerformanceBreakdownTableProps) {
  const { sortedStats, sort, onToggleSort } = props
  const money = useShortMoney()
  return (
    <Panel title="Performance Breakdown">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <div tabIndex={0} className="overflow-x-auto">
        <table className="w-full text-right tabular-nums">
          <thead>
            <tr className="border-b text-xs">
              <th className="py-1.5 text-left font-normal text-muted-foreground">Member</th>
              {headers.map(([key, label]) => (
                <SortableHeader
                  key={key}
                  label={label}
                  direction={sort.by === key ? sort.direction : undefined}
                  onToggle={() => onToggleSort(key)}
                />
              ))}
            </tr>
          </thead>
          <tbody>
            {sortedStats.map((stats, i) => {
              // The number shown is the row's position, not a rank by merit: sorted ascending, the
              // member with the lowest figure gets 1, and equal figures still get different
              // numbers. The flame needs more than 10 activities, so it appears from 11 on.
              const { member, winRate, activitiesLogged } = stats
              return (
                <tr key={member.userId} className="animate-rise border-b last:border-0">
                  <th className="py-2 text-left font-normal">
                    <span className="flex items-center gap-3">
                      <span className="w-5 text-right text-muted-foreground text-xs">{i + 1}</span>
                      <Avatar name={member.displayName} src={member.avatarUrl} />
                      <span className="min-w-0">
                        <span className="block max-w-56 truncate font-medium">
                          {member.displayName}
                        </span>
                        <span className="block text-muted-foreground text-xs">
                          {capitalize(member.role)}
                        </span>
                      </span>
                    </span>
                  </th>
                  <td>{money(stats.totalPipelineValue)}</td>
                  <td className="text-success">{money(stats.wonRevenue)}</td>
                  <td>{writeFigure(stats.openDeals)}</td>
                  <td className={toneOf(winRate, 50, 30)}>{winRate}%</td>
                  <td>
                    <span className="inline-flex items-center gap-1">
                      {writeFigure(activitiesLogged)}
                      {activitiesLogged > 10 && (
                        <Flame aria-label="Very active" className="size-3 text-warning" />
                      )}
                    </span>
                  </td>
                </tr>
              )
            })}
          </tbody>
        </table>
      </div>
    </Panel>
  )
}

interface SortableHeaderProps {
  label: string
  /** Only of the column that sorts. */
  direction: TeamSort['direction'] | undefined
  /**
   * Called at each click, whether or not this column is the one that sorts.
   */
  onToggle: () => void
}

/**
 * A column that doesn't sort has no direction, and so gets neither an arrow nor aria-sort. The
 * arrow is hidden from screen readers, as aria-sort already tells them the order.
 */
function SortableHeader({ label, direction, onToggle }: SortableHeaderProps) {
  // Without a direction this picks ArrowDown, but the arrow is rendered only when there is one.
  const Arrow = direction === 'asc' ? ArrowUp : ArrowDown
  return (
    <th
      aria-sort={direction && (direction === 'asc' ? 'ascending' : 'descending')}
      className="py-1.5 pl-4 font-normal"
    >
      <button
        type="button"
        onClick={onToggle}
        className={cn(
          'finger-room inline-flex items-center gap-1 rounded-sm',
          direction ? 'font-medium text-teal-700 dark:text-teal-400' : 'text-muted-foreground',
        )}
      >
        {direction && <Arrow aria-hidden className="size-3" />}
        {label}
      </button>
    </th>
  )
}
