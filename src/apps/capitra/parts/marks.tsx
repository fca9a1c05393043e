/*
 * Draws the small marks that rows and cards are made of: badges, a dot for warmth, a labelled bar
 * and a line of compared values. Stages and warmths find their colours through the style
 * functions, the other marks are given theirs, and amounts are written in the round's currency.
 * None of them keeps state.
 */
import type { LucideIcon } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { cn } from '#core/ui/cn.ts'
import { useMoney } from './money.ts'
import { type Look, stageStyle, warmthStyle } from './styles.ts'

interface LookBadgeProps {
  look: Look & { icon?: LucideIcon }
  className?: string
}

/** A word on its ground, as for stages and kinds. */
export const LookBadge = ({ look, className }: LookBadgeProps) => (
  <span
    className={cn(
      'inline-flex h-5 max-w-full shrink-0 items-center gap-1 rounded-sm px-1.5 font-medium text-xs',
      look.color,
      look.tint,
      className,
    )}
  >
    {look.icon && <look.icon aria-hidden className="size-3 shrink-0" />}
    <span className="truncate">{look.label}</span>
  </span>
)

export const StageBadge = ({ stage, className }: { stage: string; className?: string }) => (
  <LookBadge look={stageStyle(stage)} className={className} />
)

/** How warm somebody is, as a dot that says so on hover and to screen readers. */
export function WarmthDot({ warmth }: { warmth: string }) {
  const { label, dot } = warmthStyle(warmth)
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={cn('size-2 shrink-0 rounded-full', dot)}
    />
  )
}

interface ScoreBarProps {
  value: number
  /**
   * Has to be above 0, since `value` is divided by it.
   */
  max: number
  color?: string
  label: string
}

/**
 * The bar gets its share in whole hundredths: 7 of 9 is 0.777…, which becomes 78 and then 0.78.
 * The text shows both numbers as they were given.
 */
export const ScoreBar = ({ value, max, color, label }: ScoreBarProps) => (
  <div className="flex flex-col gap-1">
    <p className="flex justify-between gap-2 text-xs">
      <span className="text-muted-foreground">{label}</span>
      <span className="tabular-nums">
        {value}/{max}
      </span>
    </p>
    <Bar fraction={Math.round((value / max) * 100) / 100} color={color} />
  </div>
)

interface ComparisonRowProps {
  label: string
  /**
   * One cell each, in this order. Null, undefined and an empty string show a dash, while 0 counts
   * as a value.
   */
  values: readonly (string | number | null | undefined)[]
  /** The place of the best one. */
  best?: number
  /**
   * A percent is not multiplied: 25 reads "25%", and 0.25 would read "0.25%".
   */
  format?: 'text' | 'currency' | 'percent'
}

/** One line of a grid in which several are compared. */
export function ComparisonRow({ label, values, best, format = 'text' }: ComparisonRowProps) {
  // Called for every format, because a hook can't stand behind a condition.
  const { short } = useMoney()
  const write = (value: string | number) =>
    format === 'currency' ? short(Number(value)) : format === 'percent' ? `${value}%` : value
  // Each row is a grid of its own. They line up below each other because the label's width is
  // fixed and the columns share the rest equally, whatever they hold.
  return (
    <div
      className="grid items-center gap-2 border-b py-2 last:border-0"
      style={{ gridTemplateColumns: `140px repeat(${values.length}, minmax(0, 1fr))` }}
    >
      <span className="text-muted-foreground text-xs">{label}</span>
      {values.map((value, i) => {
        const isMissing = value === undefined || value === null || value === ''
        return (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: the place is what is compared.
            key={i}
            className={cn(
              'text-center tabular-nums',
              isMissing && 'text-muted-foreground',
              i === best && 'font-semibold text-success',
            )}
          >
            {isMissing ? '—' : write(value)}
          </span>
        )
      })}
    </div>
  )
}
