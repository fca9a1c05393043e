import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'

interface JurivaKpiCardProps {
  label: string
  value: number
  /** In percent. */
  change?: number
  trend?: string
  icon: ReactNode
  onOpen?: () => void
  className?: string
}

const trends: Record<string, { arrow: string; ink: string } | undefined> = {
  up: { arrow: '↑', ink: 'text-success' },
  down: { arrow: '↓', ink: 'text-destructive' },
}

/** A figure of the practice, and how it moved since last month. */
export function JurivaKpiCard(props: JurivaKpiCardProps) {
  const { label, value, change, trend = '', icon, onOpen, className } = props
  const { figure } = useNotation()
  const { arrow, ink } = trends[trend] ?? { arrow: '→', ink: 'text-muted-foreground' }
  return (
    <Card interactive={Boolean(onOpen)} className={cn('relative', className)}>
      <div className="flex items-start justify-between gap-3">
        {onOpen ? (
          <button
            type="button"
            onClick={onOpen}
            className="text-left text-muted-foreground after:absolute after:inset-0 after:rounded-lg"
          >
            {label}
          </button>
        ) : (
          <p className="text-muted-foreground">{label}</p>
        )}
        <span className="grid size-8 shrink-0 place-items-center rounded-md bg-primary-tint text-primary [&_svg]:size-4">
          {icon}
        </span>
      </div>
      <p className="font-semibold text-2xl tabular-nums tracking-tight">{figure(value)}</p>
      {change !== undefined && (
        <p className={cn('mt-1 font-medium text-2xs', ink)}>
          {arrow} {figure(Math.abs(change))}%{' '}
          <span className="text-muted-foreground">vs last month</span>
        </p>
      )}
    </Card>
  )
}
