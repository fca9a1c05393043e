import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { useFixed } from '#core/ui/numberLocale.ts'
import { percentOfWhole } from '#lib/number.ts'
import { poolColors } from './poolColors.ts'
import type { PoolUtilizationRow } from './poolUtilization.ts'

interface PoolTooltipLineProps {
  color: string
  label: string
  value: ReactNode
  subValue?: ReactNode
  hint: string
}

export function PoolTooltipLine({ color, label, value, subValue, hint }: PoolTooltipLineProps) {
  return (
    <div className="py-1">
      <p className="flex items-center gap-1.5">
        <span aria-hidden className="size-2 rounded-full" style={{ background: color }} />
        {label}
        <span className="ml-auto pl-4 font-medium tabular-nums">{value}</span>
      </p>
      {subValue && <p className="text-right text-muted-foreground tabular-nums">{subValue}</p>}
      <p className="text-muted-foreground">{hint}</p>
    </div>
  )
}

const levels = [
  {
    from: 90,
    ink: 'text-destructive',
    advice: 'Pool is nearly exhausted — consider a top-up.',
  },
  { from: 75, ink: 'text-warning', advice: 'Pool is filling up — plan for a refresh.' },
  {
    from: Number.NEGATIVE_INFINITY,
    ink: 'text-success',
    advice: 'Healthy headroom remains.',
  },
]

interface PoolUtilizationTooltipProps {
  /** Both come from the chart. */
  active?: boolean
  payload?: readonly { payload?: PoolUtilizationRow }[]
}

/** What the figures of a pool mean, for whoever points at it. */
export function PoolUtilizationTooltip({ active, payload }: PoolUtilizationTooltipProps) {
  const fixed = useFixed()
  const { locale } = useNotation()
  const row = payload?.[0]?.payload
  if (!active || !row) return null
  const { name, authorized, granted, exercised, available, utilizationPct } = row
  const level = levels.find(({ from }) => utilizationPct >= from)!
  const count = (value: number) => value.toLocaleString(locale)
  const part = (value: number, whole: number, of: string) =>
    whole > 0 && `${fixed(percentOfWhole(value, whole))}% of ${of}`
  return (
    <div className="w-64">
      <p className="flex items-center justify-between gap-3 border-b pb-1.5 font-medium text-sm">
        <span title={name} className="truncate">
          {name}
        </span>
        <span className={cn('tabular-nums', level.ink)}>{fixed(utilizationPct)}%</span>
      </p>
      <PoolTooltipLine
        color="var(--muted-foreground)"
        label="Authorized"
        value={count(authorized)}
        hint="Total shares the board has reserved for this pool."
      />
      <PoolTooltipLine
        color={poolColors.granted}
        label="Granted"
        value={count(granted)}
        subValue={part(granted, authorized, 'authorized')}
        hint="Active grants — cancelled and expired grants are excluded."
      />
      <PoolTooltipLine
        color={poolColors.exercised}
        label="Exercised"
        value={count(exercised)}
        subValue={part(exercised, granted, 'granted')}
        hint="Already converted to issued shares."
      />
      <PoolTooltipLine
        color={poolColors.available}
        label="Available"
        value={count(available)}
        subValue={part(available, authorized, 'authorized')}
        hint="Authorized − Granted. Headroom for new grants."
      />
      <p className="border-t pt-1.5 text-muted-foreground">
        <strong className="font-medium text-foreground">Utilization</strong> = Granted ÷ Authorized.{' '}
        {level.advice}
      </p>
    </div>
  )
}
