import type { ReactNode } from 'react'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'

const captionClass = 'font-medium text-2xs text-muted-foreground uppercase tracking-wide'

interface LabeledNumberInputProps {
  label: string
  value: number
  onChange: (value: number) => void
  step?: number
  format?: 'decimal' | 'int'
  hint?: string
}

/** A figure to try out. What can't be read counts as 0. */
export function LabeledNumberInput(props: LabeledNumberInputProps) {
  const { label, value, onChange, step = 1, format = 'decimal', hint } = props
  const read = (text: string) => {
    const number = format === 'int' ? Number.parseInt(text, 10) : Number.parseFloat(text)
    onChange(Number.isFinite(number) ? number : 0)
  }
  return (
    <label className="flex flex-col gap-1">
      <span className={captionClass}>{label}</span>
      <input
        type="number"
        min={0}
        step={step}
        value={Number.isFinite(value) ? value : 0}
        onChange={(event) => read(event.target.value)}
        // A new figure replaces the old one, or it would be typed behind a 0.
        onFocus={(event) => event.target.select()}
        className={cn(controlClass, 'h-8 w-full px-2.5 tabular-nums')}
      />
      {hint && <span className="text-muted-foreground text-xs">{hint}</span>}
    </label>
  )
}

const tones = {
  default: 'bg-muted/60',
  primary: 'border-primary/30 bg-primary-tint',
  warning: 'border-warning/30 bg-warning-tint',
  danger: 'border-destructive/30 bg-destructive-tint',
  success: 'border-success/30 bg-success-tint',
}

interface StatCardProps {
  label: string
  /** Already written as people read it. */
  value: string
  tone?: keyof typeof tones
  sub?: ReactNode
}

export const StatCard = ({ label, value, tone = 'default', sub }: StatCardProps) => (
  <div className={cn('flex min-w-0 flex-col rounded-lg border px-4 py-3', tones[tone])}>
    <span className={captionClass}>{label}</span>
    <output
      title={value}
      className={cn(
        'wrap-anywhere font-semibold tabular-nums',
        value.length > 11 ? 'text-lg' : 'text-xl',
      )}
    >
      {value}
    </output>
    {sub && <span className="text-muted-foreground text-xs">{sub}</span>}
  </div>
)
