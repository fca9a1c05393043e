import { useId } from 'react'
import { CountUp } from '#core/ui/CountUp.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Ring } from '#core/ui/Ring.tsx'
import { clamp } from '#lib/number.ts'

interface VestingRingProps {
  /** From 0 to 1. */
  progress: number
  vestedShares: number
  totalShares: number
  size?: number
  label?: string
}

/** How much of a person's equity is theirs already. */
export function VestingRing({
  progress,
  vestedShares,
  totalShares,
  size = 168,
  label = 'vested',
}: VestingRingProps) {
  const gradient = `vestRing-${useId().replace(/[^\w-]/g, '')}`
  const part = clamp(progress, 0, 1)
  const percent = Math.round(part * 100)
  const { format } = new Intl.NumberFormat(useNotation().locale)
  const count = `${format(vestedShares)} of ${format(totalShares)} shares`
  return (
    <>
      <svg aria-hidden className="absolute size-0">
        <linearGradient id={gradient} x1="1" x2="0">
          <stop offset="0%" stopColor="var(--primary)" />
          <stop offset="100%" stopColor="var(--chart-7)" />
        </linearGradient>
      </svg>
      <Ring
        label={`${percent}% ${label} — ${count}`}
        fraction={part}
        size={size}
        strokeWidth={12}
        color={`url(#${gradient})`}
        className="[&_circle]:[animation-duration:1.2s]"
      >
        <span className="flex flex-col items-center">
          <span className="text-2xl tracking-tight">
            <CountUp value={percent} formatted={`${percent}%`} />
          </span>
          <span className="max-w-28 text-center font-normal text-muted-foreground text-xs">
            {count}
          </span>
        </span>
      </Ring>
    </>
  )
}
