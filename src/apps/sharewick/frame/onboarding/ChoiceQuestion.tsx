import { Check } from 'lucide-react'
import { useId } from 'react'
import { cn } from '#core/ui/cn.ts'

interface ChoiceQuestionProps<Value extends string> {
  question: {
    title: string
    help?: string
    options: readonly { value: Value; label: string; description?: string }[]
  }
  value: Value
  onSelect: (value: Value) => void
}

export function ChoiceQuestion<Value extends string>({
  question: { title, help, options },
  value,
  onSelect,
}: ChoiceQuestionProps<Value>) {
  const titleId = useId()
  return (
    <div role="radiogroup" aria-labelledby={titleId}>
      <p id={titleId} className="font-medium">
        {title}
      </p>
      {help && <p className="text-muted-foreground text-xs">{help}</p>}
      <div className="mt-2 flex flex-col gap-1.5">
        {options.map((option) => {
          const isChosen = option.value === value
          return (
            // biome-ignore lint/a11y/useSemanticElements: the whole card is the control.
            <button
              key={option.value}
              type="button"
              role="radio"
              aria-checked={isChosen}
              onClick={() => onSelect(option.value)}
              className={cn(
                'flex w-full items-center gap-3 rounded-md border bg-field px-3 py-2 text-left transition-colors hover:border-input',
                isChosen && 'border-primary bg-primary-tint hover:border-primary',
              )}
            >
              <span
                aria-hidden
                className={cn(
                  'flex size-4 shrink-0 items-center justify-center rounded-full border border-input',
                  isChosen && 'border-primary-fill bg-primary-fill text-white',
                )}
              >
                {isChosen && <Check className="size-3" />}
              </span>
              <span className="min-w-0">
                <span className="block font-medium">{option.label}</span>
                {option.description && (
                  <span className="block text-muted-foreground text-xs">{option.description}</span>
                )}
              </span>
            </button>
          )
        })}
      </div>
    </div>
  )
}
