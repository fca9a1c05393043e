import { HolderTypeBadge } from '../parts/HolderTypeBadge.tsx'
import { useFigures } from '../parts/useFigures.ts'
import type { Slice } from './slices.ts'

interface OwnershipLegendProps {
  label: string
  slices: Slice[]
  colorOf: (slice: Slice, position: number) => string
  onActivate: (id: string | undefined) => void
  onOpen: (rowId: string) => void
}

/** The slices in words, each with its part. A holder opens. */
export function OwnershipLegend({
  label,
  slices,
  colorOf,
  onActivate,
  onOpen,
}: OwnershipLegendProps) {
  const { formatPercent } = useFigures()
  const scale = Math.max(...slices.map(({ percentage }) => percentage))
  return (
    <ul aria-label={label} className="w-full columns-[16rem] gap-6 self-center">
      {slices.map((slice, position) => {
        const color = colorOf(slice, position)
        return (
          <li key={slice.id} className="break-inside-avoid">
            <button
              type="button"
              disabled={!slice.rowId}
              onClick={() => slice.rowId && onOpen(slice.rowId)}
              onPointerEnter={() => onActivate(slice.id)}
              onPointerLeave={() => onActivate(undefined)}
              onFocus={() => onActivate(slice.id)}
              onBlur={() => onActivate(undefined)}
              className="w-full rounded-md px-2 py-1.5 text-left enabled:hover:bg-accent"
            >
              <span className="flex items-center gap-2">
                <span
                  aria-hidden
                  style={{ background: color }}
                  className="size-2 shrink-0 rounded-full"
                />
                <span title={slice.name} className="min-w-0 truncate">
                  {slice.name}
                </span>
                {slice.type && !slice.isPool && (
                  <HolderTypeBadge type={slice.type} className="h-4 px-1 text-2xs" />
                )}
                <span className="ml-auto pl-2 font-medium tabular-nums">
                  {formatPercent(slice.percentage)}
                </span>
              </span>
              <span
                aria-hidden
                style={{
                  width: `${(slice.percentage / scale) * 100}%`,
                  background: color,
                  animationDelay: `${250 + position * 50}ms`,
                }}
                className="mt-1 block h-0.5 origin-left animate-grow rounded-full"
              />
            </button>
          </li>
        )
      })}
    </ul>
  )
}
