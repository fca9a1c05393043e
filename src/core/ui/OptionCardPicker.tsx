import type { LucideIcon } from 'lucide-react'
import { cn } from './cn.ts'

interface CardOption<Value extends string> {
  value: Value
  label: string
  description?: string
  icon?: LucideIcon
  disabled?: boolean
}

interface OptionCardPickerProps<Value extends string> {
  options: readonly CardOption<Value>[]
  value: Value
  onChange: (value: Value) => void
  columns?: 1 | 2 | 3 | 4
  centered?: boolean
  compact?: boolean
  'aria-label': string
}

const grids = {
  1: 'grid-cols-1',
  2: 'grid-cols-2',
  3: 'grid-cols-3',
  4: 'grid-cols-2 sm:grid-cols-4',
}

/** A few choices that deserve a word of explanation, side by side. */
export function OptionCardPicker<Value extends string>({
  options,
  value,
  onChange,
  columns = 2,
  centered = false,
  compact = false,
  'aria-label': label,
}: OptionCardPickerProps<Value>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a visible legend.
    <div role="group" aria-label={label} className={cn('grid gap-2', grids[columns])}>
      {options.map((option) => {
        const { icon: Icon, description } = option
        const isOn = option.value === value
        return (
          <button
            key={option.value}
            type="button"
            aria-pressed={isOn}
            aria-label={description ? `${option.label} — ${description}` : option.label}
            disabled={option.disabled}
            onClick={() => onChange(option.value)}
            className={cn(
              'flex items-center gap-2.5 rounded-md border bg-field text-left transition-colors hover:border-input disabled:pointer-events-none disabled:opacity-50',
              compact ? 'px-2.5 py-1.5' : 'px-3 py-2.5',
              centered && 'flex-col justify-center gap-1 text-center',
              isOn && 'border-primary bg-primary-tint hover:border-primary',
            )}
          >
            {Icon && (
              <Icon
                aria-hidden
                className={cn('size-4 shrink-0 text-muted-foreground', isOn && 'text-primary')}
              />
            )}
            <span className="min-w-0">
              <span className="block font-medium">{option.label}</span>
              {description && (
                <span className="block text-muted-foreground text-xs">{description}</span>
              )}
            </span>
          </button>
        )
      })}
    </div>
  )
}
