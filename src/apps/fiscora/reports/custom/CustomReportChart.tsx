import {
  Bar,
  BarChart,
  CartesianGrid,
  Cell,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { chartColor } from '#core/ui/chartColor.ts'
import { tick } from '#core/ui/chartLook.ts'
import type { CustomReportRow } from '#lib/reports/customReport.ts'
import { useFinanceFormats } from '../../frame/formats.ts'

interface CustomReportChartProps {
  rows: readonly CustomReportRow[]
  isMoney: boolean
  formatValue: (value: number) => string
  /** Months in a row are one series; other groups each have their colour. */
  chronological: boolean
}

const mostGroups = 20
const shorten = (label: string) => (label.length > 18 ? `${label.slice(0, 17)}…` : label)

export default function CustomReportChart({
  rows,
  isMoney,
  formatValue,
  chronological,
}: CustomReportChartProps) {
  const { locale } = useFinanceFormats()
  const shown = rows.slice(0, mostGroups)
  const isCrowded = shown.length > 6
  const axis = (value: number) =>
    value.toLocaleString(locale, isMoney ? { notation: 'compact' } : undefined)
  return (
    <div className="p-4">
      <div role="img" aria-label={`Bar chart of ${shown.length} groups`}>
        <ResponsiveContainer width="100%" height={320}>
          <BarChart
            accessibilityLayer={false}
            data={shown}
            margin={{ top: 8, right: 12, bottom: 8, left: 8 }}
          >
            <CartesianGrid vertical={false} strokeDasharray="3 3" stroke="var(--border)" />
            <XAxis
              dataKey="key"
              tickFormatter={(_, i: number) => shorten(shown[i]?.label ?? '')}
              interval={0}
              tick={tick}
              tickLine={false}
              {...(isCrowded
                ? { angle: -30, textAnchor: 'end' as const, height: 70 }
                : { height: 30 })}
            />
            <YAxis tickFormatter={axis} tick={tick} tickLine={false} axisLine={false} width={64} />
            <Tooltip
              cursor={{ fill: 'var(--muted)' }}
              isAnimationActive={false}
              content={({ active, payload }) => {
                const row = active && (payload[0]?.payload as CustomReportRow | undefined)
                return row ? (
                  <p className="rounded-md border bg-popover px-2.5 py-1.5 text-xs shadow-md">
                    {`${row.label}: `}
                    <strong className="tabular-nums">{formatValue(row.value)}</strong>
                  </p>
                ) : null
              }}
            />
            <Bar dataKey="value" radius={[4, 4, 0, 0]} maxBarSize={40} isAnimationActive={false}>
              {shown.map(({ key }, i) => (
                <Cell key={key} fill={chartColor(chronological ? 0 : i)} />
              ))}
            </Bar>
          </BarChart>
        </ResponsiveContainer>
      </div>
      {rows.length > shown.length && (
        <p className="text-center text-muted-foreground text-xs">
          {`Showing top ${shown.length} of ${rows.length} groups — switch to Table or export CSV for the full list.`}
        </p>
      )}
    </div>
  )
}
