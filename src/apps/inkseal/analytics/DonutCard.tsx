import { useState } from 'react'
import { Pie, PieChart } from 'recharts'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { sum } from '#lib/number.ts'
import type { Slice } from './signingAnalytics.ts'

interface DonutCardProps {
  title: string
  slices: readonly Slice[]
  innerRadius?: number
  outerRadius?: number
}

const size = 140

/** How a whole is divided; pointing at a part names it in the middle. */
export function DonutCard({ title, slices, innerRadius = 40, outerRadius = 65 }: DonutCardProps) {
  const [pointed, setPointed] = useState<string>()
  const shown = slices.find(({ name }) => name === pointed)
  return (
    <Card className="flex flex-col gap-3">
      <h2 className="font-medium">{title}</h2>
      {slices.length === 0 && <p className="text-muted-foreground">Nothing in this period.</p>}
      {slices.length > 0 && (
        <div className="flex items-center gap-5">
          <div className="relative shrink-0" style={{ width: size, height: size }}>
            <PieChart width={size} height={size} accessibilityLayer={false} aria-hidden>
              <Pie
                data={slices.map(({ name, value, color }) => ({
                  name,
                  value,
                  fill: color,
                  fillOpacity: shown && shown.name !== name ? 0.5 : 1,
                }))}
                dataKey="value"
                innerRadius={innerRadius}
                outerRadius={outerRadius}
                paddingAngle={slices.length > 1 ? 3 : 0}
                stroke="none"
                isAnimationActive={false}
                rootTabIndex={-1}
                onMouseEnter={({ name }) => setPointed(String(name))}
                onMouseLeave={() => setPointed(undefined)}
              />
            </PieChart>
            <p className="pointer-events-none absolute inset-0 flex flex-col items-center justify-center text-center">
              <span className="font-semibold text-lg tabular-nums leading-tight">
                {shown?.value ?? sum(slices.map(({ value }) => value))}
              </span>
              <span className="max-w-18 truncate text-muted-foreground text-xs">
                {shown?.name ?? 'Total'}
              </span>
            </p>
          </div>
          <ul className="min-w-0 flex-1">
            {slices.map(({ name, value, color }) => (
              <li
                key={name}
                onMouseEnter={() => setPointed(name)}
                onMouseLeave={() => setPointed(undefined)}
                className={cn(
                  'flex items-center gap-2 py-0.5 transition-opacity',
                  shown && shown.name !== name && 'opacity-50',
                )}
              >
                <span
                  aria-hidden
                  className="size-2 shrink-0 rounded-full"
                  style={{ background: color }}
                />
                <span className="truncate">
                  {name} ({value})
                </span>
              </li>
            ))}
          </ul>
        </div>
      )}
    </Card>
  )
}
