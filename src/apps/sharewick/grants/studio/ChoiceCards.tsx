import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import type { LucideIcon } from 'lucide-react'

interface ChoiceCardsProps<Value extends string> {
  label: string
  options: { value: Value; label: string; description: string; icon?: LucideIcon }[]
  value: Value
  onValueChange: (value: Value) => void
}

/** A choice that needs a sentence on every option. */
export function ChoiceCards<Value extends string>({
  label,
  options,
  value,
  onValueChange,
}: ChoiceCardsProps<Value>) {
  return (
    <RadioGroup
      aria-label={label}
      value={value}
      onValueChange={(chosen) => onValueChange(chosen)}
      className="grid grid-cols-[repeat(auto-fit,minmax(min(100%,15rem),1fr))] gap-3"
    >
      {options.map(({ value: option, label: name, description, icon: Icon }) => (
        <Radio.Root
          key={option}
          value={option}
          className="flex cursor-default gap-3 rounded-lg border bg-card p-3.5 text-left transition-colors hover:border-input data-checked:border-primary data-checked:bg-primary-tint"
        >
          {Icon && <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />}
          <span className="min-w-0">
            <span className="font-medium">{name}</span>
            <span className="block text-muted-foreground text-xs">{description}</span>
          </span>
        </Radio.Root>
      ))}
    </RadioGroup>
  )
}
