import { Progress as BaseProgress } from '@base-ui/react/progress'
import type { ReactNode } from 'react'
import { cn } from './cn.ts'

interface ProgressProps {
  label: ReactNode
  /** From 0 to `max`; null while nobody knows how long it takes. */
  value: number | null
  max?: number
  /** In place of the percentage: "12 of 40". */
  valueText?: string
  className?: string
}

export function Progress({ label, value, max = 100, valueText, className }: ProgressProps) {
  return (
    <BaseProgress.Root
      value={value}
      max={max}
      getAriaValueText={valueText ? () => valueText : undefined}
      className={cn('grid grid-cols-[1fr_auto] gap-y-1.5', className)}
    >
      <BaseProgress.Label className="truncate">{label}</BaseProgress.Label>
      <BaseProgress.Value className="text-muted-foreground tabular-nums">
        {(percent) => valueText ?? percent}
      </BaseProgress.Value>
      <BaseProgress.Track className="relative col-span-2 h-1 overflow-hidden rounded-full bg-accent">
        <BaseProgress.Indicator className="rounded-full bg-primary transition-[width] duration-200 data-indeterminate:w-1/3 data-indeterminate:animate-sweep" />
      </BaseProgress.Track>
    </BaseProgress.Root>
  )
}
