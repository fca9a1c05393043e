import type { ReactNode } from 'react'
import type { Slice } from './slices.ts'

interface OwnershipRingProps {
  slices: Slice[]
  colorOf: (slice: Slice, position: number) => string
  /** The id of the slice that the pointer is on, here or in the legend. */
  active: string | undefined
  onActivate: (id: string | undefined) => void
  /** Explains the active slice. */
  tooltip: (slice: Slice) => ReactNode
  /** What the whole ring is. */
  children: ReactNode
}

const radius = 43
const thickness = 13
/** In percent of the ring, between two slices. */
const gap = 0.35

/** How the company is divided. The legend beside it says the same in words. */
export function OwnershipRing({
  slices,
  colorOf,
  active,
  onActivate,
  tooltip,
  children,
}: OwnershipRingProps) {
  let end = 0
  const arcs = slices.map((slice, position) => {
    const start = end
    end += slice.percentage
    return { slice, start, color: colorOf(slice, position) }
  })
  const shown = arcs.find(({ slice }) => slice.id === active)
  const middle = shown && ((shown.start + shown.slice.percentage / 2) / 50) * Math.PI

  return (
    <div aria-hidden className="relative aspect-square w-60">
      <svg aria-hidden viewBox="0 0 100 100" className="-rotate-90">
        {arcs.map(({ slice, start, color }) => (
          <circle
            key={slice.id}
            cx={50}
            cy={50}
            r={radius}
            fill="none"
            pathLength={100}
            stroke={color}
            strokeWidth={thickness}
            strokeDasharray={`${Math.max(0.1, slice.percentage - (slices.length > 1 ? gap : 0))} 100`}
            strokeDashoffset={-start}
            opacity={active && active !== slice.id ? 0.35 : 1}
            className="transition-opacity"
            pointerEvents="stroke"
            onPointerEnter={() => onActivate(slice.id)}
            onPointerLeave={() => onActivate(undefined)}
          />
        ))}
      </svg>
      <div className="pointer-events-none absolute inset-[18%] flex flex-col items-center justify-center text-center">
        {children}
      </div>
      {shown && middle !== undefined && (
        <div
          className="pointer-events-none absolute z-10 w-max max-w-60 -translate-x-1/2 -translate-y-full rounded-md bg-foreground px-2 py-1 text-background text-xs shadow-popover"
          style={{
            left: `${50 + radius * Math.sin(middle)}%`,
            top: `${50 - radius * Math.cos(middle) - 2}%`,
          }}
        >
          {tooltip(shown.slice)}
        </div>
      )}
    </div>
  )
}
