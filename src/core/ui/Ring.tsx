import type { ReactNode } from 'react'
import { clamp } from '#lib/number.ts'
import { cn } from './cn.ts'

interface RingProps {
  /** What is measured, for screen readers and on hover: "3/5 steps complete". Empty where a text beside says it. */
  label: string
  /** From 0 to 1. */
  fraction: number
  size?: number
  strokeWidth?: number
  /** A CSS colour; the accent by default. */
  color?: string
  className?: string
  children?: ReactNode
}

/** A part of a whole as an arc that starts at the top, with room for a figure in the middle. */
export function Ring({
  label,
  fraction,
  size = 28,
  strokeWidth = 3,
  color = 'var(--primary)',
  className,
  children,
}: RingProps) {
  const part = Number.isFinite(fraction) ? clamp(fraction, 0, 1) : 0
  const circle = {
    cx: size / 2,
    cy: size / 2,
    r: (size - strokeWidth) / 2,
    fill: 'none',
    strokeWidth,
  }
  return (
    <span
      {...(label ? { role: 'img', 'aria-label': label, title: label } : { 'aria-hidden': true })}
      className={cn('relative inline-grid shrink-0 place-items-center', className)}
    >
      <svg width={size} height={size} className="-rotate-90" aria-hidden>
        <circle {...circle} className="stroke-accent" />
        {part > 0 && (
          <circle
            {...circle}
            pathLength={1}
            strokeDasharray="1 1"
            strokeDashoffset={1 - part}
            strokeLinecap="round"
            stroke={color}
            className="animate-draw transition-[stroke-dashoffset] duration-500"
          />
        )}
      </svg>
      <span className="absolute inset-0 grid place-items-center font-semibold text-2xs tabular-nums">
        {children}
      </span>
    </span>
  )
}
