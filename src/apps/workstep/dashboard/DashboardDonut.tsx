/*
 * Shows one division of tasks as a recharts ring with a list of names and figures beside it. The
 * list carries the content: the ring and the dots are hidden from screen readers, and the ring is
 * kept out of the tab order.
 */
import type { LucideIcon } from 'lucide-react'
import { Pie, PieChart } from 'recharts'
import { writeFigure } from '#core/ui/notation.ts'
import { Later } from '../parts/Later.tsx'

interface DashboardDonutProps {
  title: string
  icon: LucideIcon
  /**
   * The name is also the key of the list row, so it must differ from slice to slice. The color is
   * used twice, as the fill of the slice and as the dot in the list, which is what ties the two
   * together.
   */
  data: readonly { name: string; value: number; color: string }[]
}

/** How tasks divide, with the figures beside the ring. */
export default function DashboardDonut({ title, icon: Icon, data }: DashboardDonutProps) {
  if (data.length === 0) return <p className="text-muted-foreground">No data</p>
  // The box around the ring has the same 110 pixels as the chart and doesn't shrink, so the list
  // beside it keeps its place whether or not Later has drawn its content yet.
  return (
    <>
      <h3 className="mb-2 flex items-center gap-2 font-medium">
        <Icon aria-hidden className="size-4 text-muted-foreground" /> {title}
      </h3>
      <div className="flex items-center gap-4">
        <div className="size-[110px] shrink-0">
          <Later>
            <PieChart accessibilityLayer={false} width={110} height={110} aria-hidden>
              <Pie
                data={data.map((slice) => ({ ...slice, fill: slice.color }))}
                dataKey="value"
                innerRadius={28}
                outerRadius={50}
                paddingAngle={2}
                stroke="none"
                isAnimationActive={false}
                rootTabIndex={-1}
              />
            </PieChart>
          </Later>
        </div>
        <ul className="min-w-0 flex-1">
          {data.map(({ name, value, color }) => (
            <li key={name} className="flex items-center gap-2 text-xs leading-6">
              <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
              <span className="min-w-0 flex-1 truncate">{name}</span>
              <span className="tabular-nums">{writeFigure(value)}</span>
            </li>
          ))}
        </ul>
      </div>
    </>
  )
}
