import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { Check } from 'lucide-react'
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Switch } from '#core/ui/Switch.tsx'

interface ChoiceQuestion<Value extends string> {
  title: string
  help?: string
  options: readonly { value: Value; label: string; description?: string }[]
}

interface OnboardingChoiceQuestionProps<Value extends string> {
  question: ChoiceQuestion<Value>
  value: Value
  onSelect: (value: Value) => void
}

/** A question with one answer, each a card. */
export function OnboardingChoiceQuestion<Value extends string>({
  question: { title, help, options },
  value,
  onSelect,
}: OnboardingChoiceQuestionProps<Value>) {
  const id = useId()
  return (
    <section>
      <h2 id={id} className="font-medium">
        {title}
      </h2>
      {help && <p className="text-muted-foreground text-xs">{help}</p>}
      <RadioGroup
        aria-labelledby={id}
        value={value}
        onValueChange={(chosen) => onSelect(chosen)}
        className="mt-2 flex flex-col gap-1.5"
      >
        {options.map((option) => (
          <Radio.Root
            key={option.value}
            value={option.value}
            className="group flex min-h-11 w-full items-center gap-3 rounded-md border bg-field px-3 py-1.5 text-left transition-colors hover:border-input data-checked:border-primary data-checked:bg-primary-tint"
          >
            <span className="min-w-0 flex-1">
              <span className="block font-medium">{option.label}</span>
              {option.description && (
                <span className="block text-muted-foreground text-xs">{option.description}</span>
              )}
            </span>
            <span
              aria-hidden
              className="grid size-4.5 shrink-0 place-items-center rounded-full border border-input group-data-checked:border-primary-fill group-data-checked:bg-primary-fill"
            >
              <Check
                strokeWidth={3}
                className="size-3 text-white opacity-0 group-data-checked:opacity-100"
              />
            </span>
          </Radio.Root>
        ))}
      </RadioGroup>
    </section>
  )
}

interface OnboardingToggleQuestionProps {
  question: { title: string; help?: string }
  value: boolean
  onToggle: (value: boolean) => void
}

/** A question to say yes or no to; the whole row takes the answer. */
export const OnboardingToggleQuestion = ({
  question: { title, help },
  value,
  onToggle,
}: OnboardingToggleQuestionProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the switch stands inside.
  <label
    className={cn(
      'flex min-h-12 cursor-default select-none items-center gap-4 rounded-md border bg-field px-3 py-1.5 transition-colors hover:border-input',
      value && 'border-primary bg-primary-tint hover:border-primary',
    )}
  >
    <span className="min-w-0 flex-1">
      <span className="block font-medium">{title}</span>
      {help && <span className="block text-muted-foreground text-xs">{help}</span>}
    </span>
    <Switch checked={value} onCheckedChange={onToggle} />
  </label>
)
