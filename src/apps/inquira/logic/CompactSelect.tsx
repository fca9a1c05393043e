import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'

interface CompactSelectProps {
  value: string
  options: readonly { value: string; label: string }[]
  onChange: (value: string) => void
  /** Stands first, and can't be chosen. */
  placeholder?: string
  label: string
  className?: string
}

/** A small list to choose from within a sentence. */
export const CompactSelect = (props: CompactSelectProps) => (
  <select
    aria-label={props.label}
    value={props.value}
    onChange={(event) => props.onChange(event.target.value)}
    className={cn(
      controlClass,
      'h-7 w-auto min-w-0 max-w-full truncate px-1.5 text-xs',
      props.className,
    )}
  >
    {props.placeholder && (
      <option value="" disabled>
        {props.placeholder}
      </option>
    )}
    {props.options.map(({ value, label }) => (
      <option key={value} value={value}>
        {label}
      </option>
    ))}
  </select>
)
