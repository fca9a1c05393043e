import type { ReactNode } from 'react'
import {
  Area,
  AreaChart,
  Bar,
  BarChart,
  CartesianGrid,
  Legend,
  Line,
  LineChart,
  Pie,
  PieChart,
  PolarAngleAxis,
  PolarGrid,
  PolarRadiusAxis,
  Radar,
  RadarChart,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { chartColor } from './chartColor.ts'
import { tick } from './chartLook.ts'
import { compactNumber } from './chartNumber.ts'

export interface ChartSeries {
  /** The field of a record that holds the value. */
  key: string
  label?: string
  color?: string
  /** A dashed line among filled areas. */
  isDashed?: boolean
}

export interface ChartProps {
  /** Anything but these names draws bars side by side. A radar's values go from 0 to 100. */
  kind: 'pie' | 'line' | 'area' | 'radar' | 'stacked' | (string & {})
  data: Record<string, unknown>[]
  /** The field that names a record. Those of a pie may bring their `fill`. */
  xKey: string
  series: ChartSeries[]
  unit?: string
  numberFormat?: (value: number) => string
  hideLegend?: boolean
  /** Each value of a line gets its point, where there are few. */
  hasPoints?: boolean
}

const margin = { top: 8, right: 12, bottom: 8, left: 0 }

const tooltipLook = {
  contentStyle: {
    background: 'var(--popover)',
    border: '1px solid var(--border)',
    borderRadius: 8,
    padding: '6px 10px',
    fontSize: 12,
    fontVariantNumeric: 'tabular-nums',
    color: 'var(--foreground)',
  },
  itemStyle: { color: 'var(--foreground)', padding: 0 },
  labelStyle: { color: 'var(--muted-foreground)' },
  isAnimationActive: false,
}

/** A chart that fills its container, in the theme's colours. */
export default function ChartCardInner({
  kind,
  data,
  xKey,
  series,
  unit = '',
  numberFormat = compactNumber,
  hideLegend,
  hasPoints = false,
}: ChartProps) {
  const write = (value: unknown) =>
    typeof value === 'number' ? numberFormat(value) + unit : String(value ?? '')
  const legend: ReactNode = !hideLegend && (
    <Legend
      iconType="circle"
      iconSize={8}
      itemSorter={null}
      formatter={(name: string) => (
        <span
          title={name}
          className="inline-block max-w-48 truncate align-bottom text-foreground text-xs"
        >
          {name}
        </span>
      )}
    />
  )

  if (kind === 'pie') {
    return (
      <ResponsiveContainer>
        <PieChart accessibilityLayer={false}>
          <Pie
            data={data.map((record, i) => ({ fill: chartColor(i), ...record }))}
            dataKey={series[0]?.key ?? 'value'}
            nameKey={xKey}
            innerRadius="48%"
            outerRadius="82%"
            stroke="var(--card)"
            strokeWidth={2}
            isAnimationActive={false}
            rootTabIndex={-1}
          />
          <Tooltip {...tooltipLook} formatter={write} />
          {legend}
        </PieChart>
      </ResponsiveContainer>
    )
  }

  if (kind === 'radar') {
    return (
      <ResponsiveContainer>
        <RadarChart accessibilityLayer={false} data={data} outerRadius="72%">
          <PolarGrid stroke="var(--border)" />
          <PolarAngleAxis dataKey={xKey} tick={tick} />
          <PolarRadiusAxis domain={[0, 100]} tick={false} axisLine={false} />
          <Tooltip {...tooltipLook} formatter={write} />
          {legend}
          {series.map(({ key, label = key, color }, i) => {
            const ink = color ?? chartColor(i)
            return (
              <Radar
                key={key}
                dataKey={key}
                name={label}
                stroke={ink}
                fill={ink}
                fillOpacity={0.2}
                isAnimationActive={false}
              />
            )
          })}
        </RadarChart>
      </ResponsiveContainer>
    )
  }

  // What is counted has no halves.
  const hasParts = data.some((record) =>
    series.some(({ key }) => typeof record[key] === 'number' && !Number.isInteger(record[key])),
  )
  const Frame = kind === 'line' ? LineChart : kind === 'area' ? AreaChart : BarChart
  return (
    <ResponsiveContainer>
      <Frame accessibilityLayer={false} data={data} margin={margin}>
        <CartesianGrid
          vertical={false}
          stroke="var(--muted-foreground)"
          strokeDasharray="3 3"
          strokeOpacity={0.4}
        />
        <XAxis dataKey={xKey} tick={tick} tickLine={false} axisLine={{ stroke: 'var(--border)' }} />
        <YAxis
          width="auto"
          allowDecimals={hasParts}
          tick={tick}
          tickLine={false}
          axisLine={false}
          tickFormatter={write}
        />
        <Tooltip
          {...tooltipLook}
          formatter={write}
          cursor={{ fill: 'var(--foreground)', fillOpacity: 0.04, stroke: 'none' }}
        />
        {legend}
        {series.map(({ key, label = key, color, isDashed }, i) => {
          const ink = color ?? chartColor(i)
          const common = { key, dataKey: key, name: label, isAnimationActive: false }
          const curve = { type: 'monotone', stroke: ink, strokeWidth: 2 } as const
          if (kind === 'line') {
            const points = hasPoints && {
              strokeWidth: 2.5,
              dot: { r: 4, fill: ink },
              activeDot: { r: 6 },
            }
            return (
              <Line {...common} {...curve} key={key} dot={false} activeDot={{ r: 4 }} {...points} />
            )
          }
          if (kind === 'area') {
            const look = isDashed
              ? { fillOpacity: 0, strokeWidth: 1.5, strokeDasharray: '4 2' }
              : { fillOpacity: 0.16 }
            return <Area {...common} {...curve} key={key} fill={ink} {...look} />
          }
          const top = kind === 'stacked' && i < series.length - 1 ? 0 : 6
          return (
            <Bar
              {...common}
              key={key}
              fill={ink}
              stackId={kind === 'stacked' ? 'all' : undefined}
              radius={[top, top, 0, 0]}
              maxBarSize={48}
            />
          )
        })}
      </Frame>
    </ResponsiveContainer>
  )
}
