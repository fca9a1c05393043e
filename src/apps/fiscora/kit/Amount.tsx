import { cn } from '#core/ui/cn.ts'
import { useFinanceFormats } from '../frame/formats.ts'

interface AmountProps {
  value: number
  /** The record's own; without one, the company's. */
  currency?: string | null
  className?: string
}

/** An amount that can be below zero, in red where the company wants that. */
export function Amount({ value, currency, className }: AmountProps) {
  const { money, isRed } = useFinanceFormats()
  return (
    <span className={cn('tabular-nums', isRed && value < 0 && 'text-destructive', className)}>
      {money(value, currency)}
    </span>
  )
}
