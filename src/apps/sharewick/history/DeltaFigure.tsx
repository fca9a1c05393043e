import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { signColor, signed } from './signed.ts'

interface DeltaFigureProps {
  label: ReactNode
  value: number
  /** Without the colour of a gain or a loss. */
  muted?: boolean
  strong?: boolean
}

export function DeltaFigure({ label, value, muted, strong }: DeltaFigureProps) {
  const { format } = useEquity()
  return (
    <div className="min-w-0">
      <p className="truncate text-2xs text-muted-foreground uppercase tracking-wide">{label}</p>
      <p
        className={cn(
          'tabular-nums',
          muted ? 'text-muted-foreground' : signColor(value),
          strong && 'font-semibold',
        )}
      >
        {signed(value, format.formatNumber)}
      </p>
    </div>
  )
}
