/*
 * Small display pieces for the analytics panels: a titled card, a bar row, a coloured dot, a
 * centred line for empty results, a tone picked by two marks and a note on velocity. They keep no
 * state and fetch nothing, so what appears depends on the props alone. Callers pass finished text
 * or nodes and choose the marks for a tone themselves.
 */
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'

interface PanelProps {
  title: ReactNode
  note?: ReactNode
  actions?: ReactNode
  className?: string
  children: ReactNode
}

/** One question about the deals, with its answer. */
export function Panel({ title, note, actions, className, children }: PanelProps) {
  // A false `note` leaves its paragraph out, so callers can pass `n > 0 && text`. With both note
  // and actions, their two auto margins share the spare width of the line.
  return (
    <Card className={cn('flex min-w-0 flex-col gap-3', className)}>
      <header className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h3 className="font-medium">{title}</h3>
        {note && <p className="ml-auto text-muted-foreground text-xs">{note}</p>}
        {actions && <div className="ml-auto flex items-center gap-2">{actions}</div>}
      </header>
      {children}
    </Card>
  )
}

export const Nothing = ({ children }: { children: ReactNode }) => (
  <p className="py-6 text-center text-muted-foreground">{children}</p>
)

/** Green, amber or red by two marks. */
export const toneOf = (value: number, good: number, fair: number): string =>
  value >= good ? 'text-success' : value >= fair ? 'text-warning' : 'text-destructive'

/**
 * A width outside the range is clamped, 130 to 100% and -5 to 0%. The bar keeps a minimum size, so
 * zero still shows a stub with `left` inside it.
 */
interface BarRowProps {
  name: ReactNode
  /** From 0 to 100. */
  width: number
  color: string
  left?: ReactNode
  right?: ReactNode
  className?: string
}

/** A name and a bar with its figure. */
export const BarRow = ({ name, width, color, left, right, className }: BarRowProps) => (
  <div className={cn('grid grid-cols-[7.5rem_1fr] items-center gap-3', className)}>
    <span className="truncate">{name}</span>
    <span className="flex h-7 items-center gap-2">
      <span
        className="flex h-full min-w-8 items-center justify-between gap-2 rounded-sm px-2 text-xs tabular-nums"
        style={{
          width: `${Math.max(0, Math.min(100, width))}%`,
          background: `color-mix(in oklab, ${color} 28%, var(--card))`,
        }}
      >
        {left}
      </span>
      <span className="shrink-0 text-muted-foreground text-xs tabular-nums">{right}</span>
    </span>
  </div>
)

/**
 * Without a colour nothing is drawn, not even a gap.
 */
export const Dot = ({ color }: { color: string | undefined }) =>
  color ? (
    <span
      aria-hidden
      className="inline-block size-2 shrink-0 rounded-full"
      style={{ background: color }}
    />
  ) : null

/** Three panels have a velocity, each after rules of its own. */
export const VelocityNote = ({ average }: { average: 'won' | 'all' }) => (
  <p className="text-muted-foreground text-xs">
    Velocity is what comes in a day: open deals × average value of {average} deals × win rate ÷ days
    to a win.
  </p>
)
