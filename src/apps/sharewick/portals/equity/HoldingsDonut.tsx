import { useId } from 'react'
import { sum } from '#lib/number.ts'
import { portalPalette } from '../brand.ts'
import { countText } from '../portalFormats.ts'

interface DonutSlice {
  name: string
  value: number
  /** Stands after the number in the legend: "at $1.4534". */
  detail?: string
  color?: string
}

/** The slices above 0, each with the colour of its place among them. */
const shownSlices = (slices: readonly DonutSlice[]) =>
  slices
    .filter(({ value }) => value > 0)
    .map((slice, i) => ({
      ...slice,
      color: slice.color ?? portalPalette[i % portalPalette.length]!,
    }))

interface HoldingsDonutProps {
  slices: readonly DonutSlice[]
  centerLabel?: string
  centerValue?: string | number
  size?: number
}

/** How a whole is made up, drawn by hand: a chart library weighs more than the page. */
export function HoldingsDonut({
  slices,
  centerLabel,
  centerValue,
  size = 180,
}: HoldingsDonutProps) {
  const id = useId()
  const shown = shownSlices(slices)
  if (shown.length === 0) {
    return (
      <div className="grid place-items-center text-muted-foreground" style={{ height: size }}>
        Nothing to chart yet
      </div>
    )
  }
  const total = sum(shown.map(({ value }) => value))
  const gap = shown.length > 1 ? 2 : 0
  const width = size * 0.16
  const circle = { cx: size / 2, cy: size / 2, r: size * 0.4, fill: 'none', pathLength: 360 }
  let start = 0
  return (
    <div className="relative shrink-0 animate-pop" style={{ width: size, height: size }}>
      <svg
        width={size}
        height={size}
        className="-rotate-90"
        role="img"
        aria-label={shown
          .map(({ name, value }) => `${name}: ${Math.round((value / total) * 100)}%`)
          .join(', ')}
      >
        {shown.map(({ name, value, color }, i) => {
          const angle = (value / total) * 360
          const offset = -start - gap / 2
          start += angle
          return (
            <g key={name}>
              <linearGradient id={`${id}${i}`} x2="1" y2="1">
                <stop stopColor={color} stopOpacity={0.95} />
                <stop offset="1" stopColor={color} stopOpacity={0.7} />
              </linearGradient>
              <circle
                {...circle}
                stroke={`url(#${id}${i})`}
                strokeWidth={width}
                // A dash around the whole ring would show where it begins.
                strokeDasharray={gap > 0 ? `${Math.max(angle - gap, 0.5)} 360` : undefined}
                strokeDashoffset={offset}
              />
            </g>
          )
        })}
      </svg>
      {centerValue !== undefined && (
        <div className="absolute inset-0 flex flex-col items-center justify-center">
          <span className="font-semibold text-xl tabular-nums">{centerValue}</span>
          <span className="text-2xs text-muted-foreground uppercase tracking-wide">
            {centerLabel}
          </span>
        </div>
      )}
    </div>
  )
}

export function DonutLegend({ slices }: { slices: readonly DonutSlice[] }) {
  return (
    <ul className="flex min-w-0 flex-col gap-2">
      {shownSlices(slices).map(({ name, value, detail, color }) => (
        <li key={name} className="flex items-center gap-2 text-base">
          <span className="size-2.5 shrink-0 rounded-full" style={{ background: color }} />
          <span className="min-w-0 flex-1 truncate">{name}</span>
          <span className="text-muted-foreground tabular-nums">
            {countText(value)} {detail}
          </span>
        </li>
      ))}
    </ul>
  )
}
