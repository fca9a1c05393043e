import { Switch as BaseSwitch } from '@base-ui/react/switch'
import type { ReactNode } from 'react'
import { ChoiceLabel } from './ChoiceLabel.tsx'
import { cn } from './cn.ts'

interface SwitchProps extends Omit<BaseSwitch.Root.Props, 'className'> {
  label?: ReactNode
  description?: ReactNode
  className?: string
}

/** For what takes effect at once; a choice that is saved with a form is a checkbox. */
export function Switch({ label, description, className, ...props }: SwitchProps) {
  const control = (
    <BaseSwitch.Root
      {...props}
      className={cn(
        'finger-room flex h-4.5 w-8 shrink-0 items-center rounded-full bg-input p-0.5 transition-colors hover:bg-muted-foreground data-checked:bg-primary-fill data-disabled:opacity-50',
        className,
      )}
    >
      <BaseSwitch.Thumb className="size-3.5 rounded-full bg-white shadow-raised transition-transform duration-150 data-checked:translate-x-3.5" />
    </BaseSwitch.Root>
  )
  return <ChoiceLabel control={control} label={label} description={description} />
}
