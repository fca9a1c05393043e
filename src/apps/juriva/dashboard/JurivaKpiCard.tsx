/*
 * Draws one figure on a `StatCard`, with an optional line comparing it to last month. The caller
 * works out change and trend; here they are only turned into an arrow, a colour and a percentage.
 */
import type { Icon } from '#core/ui/icon.ts'
import { useNotation } from '#core/ui/notation.ts'
import { StatCard } from '#core/ui/StatCard.tsx'

interface JurivaKpiCardProps {
  label: string
  value: number
  /** In percent. */
  change?: number
  trend?: string
  icon: Icon
  onOpen?: () => void
  className?: string
}

const trends: Record<string, { arrow: string; ink: string } | undefined> = {
  up: { arrow: '↑', ink: 'text-success' },
  down: { arrow: '↓', ink: 'text-destructive' },
}

/** A figure of the practice, and how it moved since last month. */
export function JurivaKpiCard(props: JurivaKpiCardProps) {
  // An undefined change hides the comparison, while 0 still shows "→ 0%". The sign is dropped
  // because the arrow carries it: -37 with 'down' reads "↓ 37%".
  const { label, value, change, trend = '', icon, onOpen, className } = props
  const { figure } = useNotation()
  // 'flat', a missing trend and an unknown one all get the neutral arrow.
  const { arrow, ink } = trends[trend] ?? { arrow: '→', ink: 'text-muted-foreground' }
  return (
    <StatCard
      icon={icon}
      label={label}
      value={figure(value)}
      onOpen={onOpen}
      className={className}
      detail={
        change !== undefined && (
          <>
            <span className={ink}>
              {arrow} {figure(Math.abs(change))}%
            </span>{' '}
            vs last month
          </>
        )
      }
    />
  )
}
