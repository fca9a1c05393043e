import { Radio } from '@base-ui/react/radio'
import { RadioGroup as BaseRadioGroup } from '@base-ui/react/radio-group'
import type { ReactNode } from 'react'
import { ChoiceLabel } from './ChoiceLabel.tsx'
import { cn } from './cn.ts'

interface RadioGroupProps<Value extends string> {
  options: { value: Value; label: ReactNode; description?: ReactNode; disabled?: boolean }[]
  value?: Value
  defaultValue?: Value
  onValueChange?: (value: Value) => void
  name?: string
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

export function RadioGroup<Value extends string>({
  options,
  className,
  onValueChange,
  ...props
}: RadioGroupProps<Value>) {
  return (
    <BaseRadioGroup
      {...props}
      onValueChange={(value) => onValueChange?.(value)}
      className={cn('flex flex-col gap-2.5', className)}
    >
      {options.map(({ value, label, description, disabled }) => (
        <ChoiceLabel
          key={value}
          label={label}
          description={description}
          control={
            <Radio.Root
              value={value}
              disabled={disabled}
              className="finger-room flex size-4 shrink-0 items-center justify-center rounded-full border border-input bg-field transition-colors hover:border-muted-foreground data-checked:border-primary-fill data-checked:bg-primary-fill data-disabled:opacity-50"
            >
              <Radio.Indicator className="size-1.5 rounded-full bg-white" />
            </Radio.Root>
          }
        />
      ))}
    </BaseRadioGroup>
  )
}
