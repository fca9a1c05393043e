/*
 * Draws a row of buttons of which one is pressed. The caller holds the chosen value and gets the
 * new one through `onValueChange`; pressing the chosen chip reports it again and does not clear
 * it.
 */
import { cn } from '#core/ui/cn.ts'

/**
 * `Value` ties the options, the chosen value and the callback to the same set of strings. Option
 * values serve as React keys and must differ. A count of 0 is left out like a missing one.
 */
interface FilterChipsProps<Value extends string> {
  label: string
  options: readonly { value: Value; label: string; count?: number }[]
  value: Value
  onValueChange: (value: Value) => void
  className?: string
}

/** One of a few groups to look at. */
export const FilterChips = <Value extends string>({
  label,
  options,
  value: chosen,
  onValueChange,
  className,
}: FilterChipsProps<Value>) => (
  <fieldset aria-label={label} className={cn('flex min-w-0 flex-wrap gap-1.5', className)}>
    {options.map(({ value, label: text, count }) => (
      <button
        key={value}
        type="button"
        aria-pressed={value === chosen}
        onClick={() => onValueChange(value)}
        className={cn(
          'finger-room inline-flex h-7 items-center gap-1.5 rounded-full border px-3 text-xs',
          value === chosen
            ? 'border-primary bg-primary-tint text-primary'
            : 'text-muted-foreground hover:bg-accent hover:text-foreground',
        )}
      >
        {text}
        {Boolean(count) && <span className="tabular-nums">{count}</span>}
      </button>
    ))}
  </fieldset>
)
