import { Checkbox as BaseCheckbox } from '@base-ui/react/checkbox'
import { Check, Minus } from 'lucide-react'
import type { ReactNode } from 'react'
import { ChoiceLabel } from './ChoiceLabel.tsx'
import { cn } from './cn.ts'

export interface CheckboxProps extends Omit<BaseCheckbox.Root.Props, 'className'> {
  label?: ReactNode
  description?: ReactNode
  className?: string
}

export function Checkbox({ label, description, className, ...props }: CheckboxProps) {
  const box = (
    <BaseCheckbox.Root
      {...props}
      className={cn(
        'finger-room flex size-4 shrink-0 items-center justify-center rounded-sm border border-input bg-field text-white transition-colors hover:border-muted-foreground data-checked:border-primary-fill data-indeterminate:border-primary-fill data-invalid:border-destructive data-checked:bg-primary-fill data-indeterminate:bg-primary-fill data-disabled:opacity-50',
        className,
      )}
    >
      <BaseCheckbox.Indicator>
        {props.indeterminate ? (
          <Minus aria-hidden strokeWidth={3} className="size-3" />
        ) : (
          <Check aria-hidden strokeWidth={3} className="size-3" />
        )}
      </BaseCheckbox.Indicator>
    </BaseCheckbox.Root>
  )
  return <ChoiceLabel control={box} label={label} description={description} />
}
