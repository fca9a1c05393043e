import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { type ReactNode, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { capitalize } from '#lib/text.ts'

interface OptionTileProps {
  value: string
  label: ReactNode
  description?: ReactNode
  /** Shows what the option means; told whether it is pointed at or chosen. */
  preview?: (active: boolean) => ReactNode
  selected: boolean
}

export function OptionTile({ value, label, description, preview, selected }: OptionTileProps) {
  const [pointedAt, setPointedAt] = useState(false)
  return (
    <Radio.Root
      value={value}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={() => setPointedAt(false)}
      className={cn(
        'flex min-w-0 cursor-default select-none flex-col items-center gap-1.5 rounded-md border px-2 py-2.5 text-center transition-colors hover:bg-accent',
        'data-checked:border-ring data-checked:bg-primary-tint',
        !preview && 'justify-center',
      )}
    >
      {preview?.(pointedAt || selected)}
      <span className={cn(selected && 'font-medium')}>{label}</span>
      {description && <span className="text-muted-foreground text-xs">{description}</span>}
    </Radio.Root>
  )
}

export interface OptionTilesProps<Value extends string> {
  /** What is chosen: said above the tiles, or only to screen readers. */
  label: string
  showLabel?: boolean
  options: (Omit<OptionTileProps, 'selected'> & { value: Value })[]
  value: Value
  onChange: (value: Value) => void
  className?: string
}

/** One of a few, each with room for a picture of itself. */
export function OptionTiles<Value extends string>({
  label,
  showLabel,
  options,
  value,
  onChange,
  className,
}: OptionTilesProps<Value>) {
  return (
    <div className="flex flex-col gap-2">
      {showLabel && <p aria-hidden>{label}</p>}
      <RadioGroup
        aria-label={label}
        value={value}
        onValueChange={onChange}
        className={cn('grid grid-cols-3 max-sm:grid-cols-2 gap-2', className)}
      >
        {options.map((option) => (
          <OptionTile key={option.value} {...option} selected={option.value === value} />
        ))}
      </RadioGroup>
    </div>
  )
}

/** Options that are called by their own value: "fast" as Fast. */
export const namedOptions = <Value extends string>(...values: Value[]) =>
  values.map((value) => ({ value, label: capitalize(value) }))
