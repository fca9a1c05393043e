/*
 * Draws parts of a whole as dashes on stacked circles of the same size, over a full ring that
 * shows through where they leave room.
 */
import type { ReactNode } from 'react'
import type { BarPart } from '#core/ui/Bar.tsx'
import { chartColor } from '#core/ui/chartColor.ts'
import { sum } from '#lib/number.ts'

interface PartsRingProps {
  /** What is divided, for screen readers. */
  label: string
  /** In percent of the whole; what they leave stays open. */
  parts: readonly BarPart[]
  size?: number
  strokeWidth?: number
  /** In the middle. */
  children?: ReactNode
}

/** A whole and its parts, clockwise from the top. */
export function PartsRing({
  label,
  parts,
  size = 140,
  strokeWidth = 18,
  children,
}: PartsRingProps) {
  // With a pathLength of 100, dashes are measured in percent: after a part of 60, the next starts
  // at offset -60. At size 140 the radius is 60, and a stroke of 18 reaches 69 of the 70
  // available; one wider than 20 would be cut off.
  const circle = {
    cx: size / 2,
    cy: size / 2,
    r: (size - 20) / 2,
    fill: 'none',
    strokeWidth,
    pathLength: 100,
  }
  // The drawing is hidden from screen readers, so this sentence carries the figures.
  const said = parts.map((part) => `${part.label} ${part.text ?? part.value}`).join(', ')
  return (
    <figure aria-label={`${label}: ${said}`} className="relative grid shrink-0 place-items-center">
      <svg width={size} height={size} className="-rotate-90" aria-hidden>
        <circle {...circle} className="stroke-accent" />
        {parts.map(
          ({ id, value, color }, i) =>
            value > 0 && (
              <circle
                key={id}
                {...circle}
                stroke={color ?? chartColor(i)}
                strokeDasharray={`${value} 100`}
                strokeDashoffset={-sum(parts.slice(0, i).map((part) => part.value))}
                className="transition-[stroke-dasharray,stroke-dashoffset] duration-500"
              />
            ),
        )}
      </svg>
      <span className="absolute flex flex-col items-center">{children}</span>
    </figure>
  )
}
