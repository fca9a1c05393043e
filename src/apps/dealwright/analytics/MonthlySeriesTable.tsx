/*
 * Lays out rows of monthly figures as a table, one line for each month and one column for each
 * figure. It computes nothing itself: the rows come ready in `series` and are drawn in the order
 * given. The table scrolls sideways within its panel where the screen is narrow.
 */
import { memo } from 'react'
import type { MonthlySeriesRow } from '#lib/deals/figures.ts'
import { useMoney } from '../parts/money.ts'
import { Panel } from './Panel.tsx'

/** What became of the deals that began in each month. */
export const MonthlySeriesTable = memo(function MonthlySeriesTable({
  series,
}: {
  series: readonly MonthlySeriesRow[]
}) {
  const money = useMoney()
  // Heading and cells are both drawn from this list, so they can't get out of step; a new figure
  // needs one line here. The label is also the React key and must be unique. The list lives inside
  // the component because it needs `money`. The month has its own cell outside the list, as it
  // heads the row.
  const columns: [label: string, text: (row: MonthlySeriesRow) => string | number][] = [
    ['Created', ({ created }) => created],
    ['Value', ({ createdValue }) => money(createdValue)],
    ['Won', ({ won }) => won],
    ['Lost', ({ lost }) => lost],
    ['Open', ({ open }) => open],
    ['Won value', ({ wonValue }) => money(wonValue)],
    ['Win rate', ({ winRate }) => `${winRate}%`],
    ['Days to close', ({ avgDaysToClose }) => `${avgDaysToClose}d`],
    ['Avg value', ({ avgValue }) => money(avgValue)],
  ]
  return (
    <Panel title="Deals by the month in which they began">
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard. */}
      <div tabIndex={0} className="overflow-x-auto">
        <table className="w-full whitespace-nowrap text-right tabular-nums">
          <thead>
            <tr className="border-b text-muted-foreground text-xs">
              <th className="py-1.5 text-left font-normal">Month</th>
              {columns.map(([label]) => (
                <th key={label} className="py-1.5 pl-4 font-normal">
                  {label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {series.map((row) => (
              <tr key={row.month} className="border-b last:border-0">
                <th className="py-1.5 text-left font-normal">{row.monthLabel}</th>
                {columns.map(([label, text]) => (
                  <td key={label} className="py-1.5 pl-4">
                    {text(row)}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </div>
    </Panel>
  )
})
