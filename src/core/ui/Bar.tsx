import { clamp, roundTo, sum } from '#lib/number.ts'
import { chartColor } from './chartColor.ts'
import { cn } from './cn.ts'
import { writeFigure } from './notation.ts'
import { Tooltip } from './Tooltip.tsx'

interface BarProps {
  /** From 0 to 1; null while nobody knows. */
  fraction: number | null
  color?: string
  className?: string
}

/** A length beside the figure that says the same. */
export function Bar({ fraction, color = 'var(--primary)', className }: BarProps) {
  const part = fraction && Number.isFinite(fraction) ? clamp(fraction, 0, 1) : 0
  return (
    <span
      aria-hidden
      className={cn('block h-1 w-full overflow-hidden rounded-full bg-accent', className)}
    >
      <span
        style={{ width: fraction === null ? '33%' : `${part * 100}%`, background: color }}
        className={cn(
          'block h-full origin-left rounded-full transition-[width] duration-300',
          fraction === null ? 'animate-sweep' : 'animate-grow',
        )}
      />
    </span>
  )
}

export interface BarPart {
  id: string
  label: string
  value: number
  /** The value as people read it; the share of the whole stands beside it. */
  text?: string
  color?: string
}

interface StackedBarProps {
  /** What is divided: "Ownership by class". */
  label: string
  parts: BarPart[]
  className?: string
}

const percent = (share: number) => `${writeFigure(roundTo(share * 100, 1))}%`

/** How a whole is divided. Each part explains itself on hover, and a hidden list says it all. */
export function StackedBar({ label, parts, className }: StackedBarProps) {
  const whole = sum(parts.map((part) => Math.max(0, part.value)))
  const shown = parts
    .map((part, i) => ({ ...part, color: part.color ?? chartColor(i), share: part.value / whole }))
    .filter((part) => part.value > 0)
  const describe = (part: (typeof shown)[number]) =>
    `${part.label}: ${part.text ? `${part.text}, ` : ''}${percent(part.share)}`

  return (
    <figure className={className}>
      <figcaption className="sr-only">
        {label}: {shown.map(describe).join('; ')}
      </figcaption>
      <div aria-hidden className="flex h-2 gap-px overflow-hidden rounded-full bg-accent">
        {shown.map((part) => (
          <Tooltip key={part.id} content={describe(part)} delay={0}>
            <span
              style={{ flexGrow: part.share, background: part.color }}
              className="min-w-0.5 basis-0 transition-[flex-grow] duration-300 hover:opacity-80"
            />
          </Tooltip>
        ))}
      </div>
    </figure>
  )
}

interface LegendProps {
  parts: BarPart[]
  className?: string
}

export function Legend({ parts, className }: LegendProps) {
  return (
    <ul className={cn('flex max-w-full flex-wrap gap-x-4 gap-y-1 text-xs', className)}>
      {parts.map((part, i) => (
        <li key={part.id} className="flex min-w-0 max-w-full items-center gap-1.5">
          <span
            aria-hidden
            style={{ background: part.color ?? chartColor(i) }}
            className="size-2 shrink-0 rounded-full"
          />
          <span title={part.label} className="truncate">
            {part.label}
          </span>
          {part.text && <span className="text-muted-foreground tabular-nums">{part.text}</span>}
        </li>
      ))}
    </ul>
  )
}
