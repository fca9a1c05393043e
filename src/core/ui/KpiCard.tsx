import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { writeNumber } from '#lib/numericText.ts'
import { GlassCard } from './Card.tsx'
import { CountUp } from './CountUp.tsx'
import { cn } from './cn.ts'
import { useNotation } from './notation.ts'
import { Sparkline } from './Sparkline.tsx'

interface KpiCardProps {
  label: string
  value: number
  formattedValue?: string
  /** Shows the formatted value at once instead of counting up to it. */
  exact?: boolean
  icon: LucideIcon
  iconColor?: string
  iconBg?: string
  /** The change in percent. */
  trend?: { value: number; label?: string }
  sparkData?: number[]
  subtitle?: ReactNode
  emptyHint?: string
  className?: string
}

export function KpiCard({
  label,
  value,
  formattedValue,
  exact = false,
  icon: Icon,
  iconColor = 'text-primary',
  iconBg = 'bg-primary/10',
  trend,
  sparkData,
  subtitle,
  emptyHint = 'No data yet',
  className,
}: KpiCardProps) {
  const { locale } = useNotation()
  return (
    <GlassCard interactive className={cn('@container isolate flex h-full flex-col', className)}>
      <div className="flex items-start justify-between gap-3">
        <p className="font-medium text-2xs text-muted-foreground uppercase tracking-wide">
          {label}
        </p>
        <span
          className={cn(
            'sharewick-icon-glow relative flex size-8 shrink-0 items-center justify-center rounded-md',
            iconBg,
            iconColor,
          )}
        >
          <Icon aria-hidden className="size-4" />
        </span>
      </div>
      {value > 0 ? (
        <p className="mt-1 wrap-anywhere font-semibold @[10rem]:text-2xl @max-[9rem]:text-base text-xl tabular-nums tracking-tight">
          {exact && formattedValue ? (
            formattedValue
          ) : (
            <CountUp value={value} formatted={formattedValue} />
          )}
        </p>
      ) : (
        <>
          <p className="mt-1 font-semibold text-2xl text-muted-foreground">—</p>
          <p className="text-muted-foreground text-xs">{emptyHint}</p>
        </>
      )}
      <div className="mt-auto flex items-end justify-between gap-2">
        {trend ? (
          <p className="text-muted-foreground text-xs">
            <span className={trend.value >= 0 ? 'text-success' : 'text-destructive'}>
              {trend.value >= 0 ? '↑' : '↓'} {writeNumber(Math.abs(trend.value).toFixed(1), locale)}
              %
            </span>
            {trend.label && ` ${trend.label}`}
          </p>
        ) : (
          subtitle && <p className="text-muted-foreground text-xs">{subtitle}</p>
        )}
        {sparkData && (
          <span className="ml-auto">
            <Sparkline data={sparkData} />
          </span>
        )}
      </div>
    </GlassCard>
  )
}
