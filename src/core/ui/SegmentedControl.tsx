import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { type ReactNode, useId } from 'react'
import { cn } from './cn.ts'

interface SegmentedControlProps<Value extends string> {
  /** What is chosen, for screen readers. */
  label: string
  options: { value: Value; label: ReactNode; name?: string }[]
  value: Value
  onValueChange: (value: Value) => void
  disabled?: boolean
  className?: string
}

/** Two to five ways to see the same thing. An option that shows only an icon needs a `name`. */
export function SegmentedControl<Value extends string>({
  label,
  options,
  onValueChange,
  className,
  ...props
}: SegmentedControlProps<Value>) {
  const id = useId()
  return (
    <RadioGroup
      {...props}
      aria-label={label}
      onValueChange={(value) => onValueChange(value)}
      className={cn(
        'inline-flex h-8 w-fit max-w-full shrink-0 items-center gap-0.5 fade-sides overflow-x-auto rounded-md bg-accent p-0.5 [scrollbar-width:none] data-disabled:opacity-50',
        className,
      )}
    >
      {options.map((option) => (
        <Radio.Root
          key={option.value}
          value={option.value}
          // In a field, each option would be called by the field's label.
          aria-labelledby={id + option.value}
          // Otherwise it keeps Enter to itself, and ⌘Enter with it.
          onKeyDown={(event) => {
            if (event.ctrlKey || event.metaKey) event.preventBaseUIHandler()
          }}
          className="flex h-full cursor-default select-none items-center gap-1.5 whitespace-nowrap rounded-[5px] px-2.5 text-muted-foreground transition-colors hover:text-foreground data-checked:bg-card data-checked:font-medium data-checked:text-foreground data-checked:shadow-raised dark:data-checked:bg-input/60 data-checked:[&_.text-muted-foreground]:text-inherit [&_svg]:size-4"
        >
          {option.name && (
            <span id={id + option.value} className="sr-only">
              {option.name}
            </span>
          )}
          <span id={option.name ? undefined : id + option.value} className="contents">
            {option.label}
          </span>
        </Radio.Root>
      ))}
    </RadioGroup>
  )
}
