/*
 * Draws a sprint's burndown as two recharts areas over the same days: a dashed line for the even
 * pace and a filled one for what is really left. The day records become rows whose keys the areas
 * look up by `dataKey`, so a renamed property there empties its line.
 */
import {
  Area,
  AreaChart,
  CartesianGrid,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { tick } from '#core/ui/chartLook.ts'
import type { BurndownDay } from '#lib/tasks/sprint.ts'
import { shortDay } from '../parts/TaskBits.tsx'

/**
 * Shared by both areas so that they bend alike. A null value breaks the line at that day instead
 * of being bridged, and `as const` keeps 'monotone' a literal type, which recharts asks for.
 */
const curve = { type: 'monotone', connectNulls: false, isAnimationActive: false } as const

/** What was left each day, beside an even way to nothing. */
export default function BurndownChart({ days }: { days: readonly BurndownDay[] }) {
  // The day turns into an axis label and the other values pass through untouched. With just one
  // row there is no segment to draw, so the actual area shows a dot then.
  const data = days.map(({ day, ...values }) => ({ label: shortDay(day), ...values }))
  return (
    <ResponsiveContainer>
      <AreaChart accessibilityLayer={false} data={data} margin={{ top: 8, right: 8, left: 0 }}>
        <CartesianGrid vertical={false} strokeDasharray="3 3" stroke="var(--border)" />
        <XAxis
          dataKey="label"
          tick={tick}
          tickLine={false}
          axisLine={false}
          interval="preserveStartEnd"
        />
        <YAxis width={28} tick={tick} tickLine={false} axisLine={false} allowDecimals={false} />
        <Tooltip
          isAnimationActive={false}
          contentStyle={{
            background: 'var(--popover)',
            border: '1px solid var(--border)',
            borderRadius: 8,
            fontSize: 12,
            color: 'var(--foreground)',
          }}
        />
        <Area
          {...curve}
          dataKey="ideal"
          name="Ideal"
          stroke="var(--muted-foreground)"
          strokeDasharray="4 4"
          fill="none"
        />
        <Area
          {...curve}
          dataKey="actual"
          name="Left"
          stroke="var(--primary)"
          strokeWidth={2}
          fill="var(--primary)"
          fillOpacity={0.1}
          dot={data.length === 1}
        />
      </AreaChart>
    </ResponsiveContainer>
  )
}
