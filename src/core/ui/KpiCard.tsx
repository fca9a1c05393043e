import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { writeNumber } from '#lib/numericText.ts'
import { CountUp } from './CountUp.tsx'
import { cn } from './cn.ts'
import { useNotation } from './notation.ts'
import { Sparkline } from './Sparkline.tsx'
import { StatCard } from './StatCard.tsx'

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
  icon,
  iconColor = 'text-primary',
  iconBg,
  trend,
  sparkData,
  subtitle,
  emptyHint = 'No data yet',
  className,
}: KpiCardProps) {
  const { locale } = useNotation()
  const isKnown = value > 0
  return (
    <StatCard
      icon={icon}
      ink={cn(iconColor, iconBg)}
      label={label}
      className={className}
      value={
        !isKnown ? (
          <span className="text-muted-foreground">—</span>
        ) : exact && formattedValue ? (
          formattedValue
        ) : (
          <CountUp value={value} formatted={formattedValue} />
        )
      }
      detail={
        !isKnown ? (
          emptyHint
        ) : trend ? (
          <>
            <span className={trend.value >= 0 ? 'text-success' : 'text-destructive'}>
              {trend.value >= 0 ? '↑' : '↓'} {writeNumber(Math.abs(trend.value).toFixed(1), locale)}
              %
            </span>
            {trend.label && ` ${trend.label}`}
          </>
        ) : (
          subtitle
        )
      }
      aside={sparkData && <Sparkline data={sparkData} />}
    />
  )
}
