import { useState } from 'react'
import {
  Area,
  AreaChart,
  CartesianGrid,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import { Card } from '#core/ui/Card.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { sum } from '#lib/number.ts'
import type { DailyVolume } from './series.ts'

const series = [
  { key: 'sent', label: 'Sent', color: chartColor(0) },
  { key: 'completed', label: 'Completed', color: chartColor(1) },
  { key: 'signedPdf', label: 'Signed PDFs', color: chartColor(2) },
] as const

const tick = { fontSize: 11, fill: 'var(--muted-foreground)' }

/** What was sent and completed day by day. */
export function VolumeChart({ volume }: { volume: readonly DailyVolume[] }) {
  const [pointed, setPointed] = useState<string>()
  return (
    <Card className="flex h-72 flex-col gap-3">
      <div className="flex items-center justify-between gap-4">
        <h2 className="font-medium">Document Volume</h2>
        <ul className="flex gap-4 text-xs">
          {series.map(({ key, label, color }) => (
            <li
              key={key}
              onMouseEnter={() => setPointed(key)}
              onMouseLeave={() => setPointed(undefined)}
              className="flex items-center gap-1.5"
            >
              <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
              {label} {sum(volume.map((day) => day[key]))}
            </li>
          ))}
        </ul>
      </div>
      <div aria-hidden className="min-h-0 flex-1">
        <ResponsiveContainer>
          <AreaChart
            accessibilityLayer={false}
            data={[...volume]}
            margin={{ top: 8, right: 12, bottom: 0, left: 0 }}
          >
            <CartesianGrid vertical={false} stroke="var(--border)" />
            <XAxis
              dataKey="date"
              tickFormatter={(date: string) => date.slice(5)}
              tick={tick}
              tickLine={false}
              axisLine={false}
              minTickGap={24}
            />
            <YAxis width={32} allowDecimals={false} tick={tick} tickLine={false} axisLine={false} />
            <Tooltip
              isAnimationActive={false}
              contentStyle={{
                background: 'var(--popover)',
                border: '1px solid var(--border)',
                borderRadius: 8,
                fontSize: 12,
              }}
              itemStyle={{ color: 'var(--foreground)', padding: 0 }}
            />
            {series.map(({ key, label, color }) => {
              const isFaint = pointed !== undefined && pointed !== key
              return (
                <Area
                  key={key}
                  dataKey={key}
                  name={label}
                  type="monotone"
                  stroke={color}
                  strokeWidth={isFaint ? 1 : 2}
                  fill={`color-mix(in srgb, ${color} 16%, transparent)`}
                  fillOpacity={isFaint ? 0.3 : 1}
                  strokeOpacity={isFaint ? 0.3 : 1}
                  isAnimationActive={false}
                />
              )
            })}
          </AreaChart>
        </ResponsiveContainer>
      </div>
    </Card>
  )
}
