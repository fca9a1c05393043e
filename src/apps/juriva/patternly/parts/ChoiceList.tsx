/*
 * Lets someone pick several values from a long list: a combobox adds one at a time, and what was
 * picked stands below as chips with a button to remove each. It keeps no state of its own. A pick
 * or a removal hands a new array to onChange, and the chips change once the parent passes that
 * array back as value.
 */
import { X } from 'lucide-react'
import { Combobox } from '#core/ui/Combobox.tsx'
import type { Option } from '#core/ui/Select.tsx'

interface ChoiceListProps {
  options: readonly Option[]
  value: readonly string[]
  /**
   * Gets the whole new selection, not just the value that was added or removed.
   */
  onChange: (value: string[]) => void
  placeholder: string
  'aria-label'?: string
}

/** Any number of a long list, such as countries. */
export function ChoiceList({ options, value, onChange, ...props }: ChoiceListProps) {
  // A chosen value that has no option shows as its raw value, so that it can still be seen and
  // removed.
  const labelOf = (chosen: string) =>
    options.find((option) => option.value === chosen)?.label ?? chosen
  return (
    <div className="flex flex-col gap-1.5">
      <Combobox
        {...props}
        value={null}
        options={options
          .filter((option) => !value.includes(option.value))
          .map((option) => ({ value: option.value, text: String(option.label) }))}
        onValueChange={(chosen) => onChange([...value, chosen])}
      />
      {value.length > 0 && (
        <ul className="flex flex-wrap gap-1">
          {value.map((chosen) => (
            <li
              key={chosen}
              className="flex h-6 items-center gap-0.5 rounded-sm bg-accent pr-0.5 pl-2 text-xs"
            >
              {labelOf(chosen)}
              <button
                type="button"
                aria-label={`Remove ${String(labelOf(chosen))}`}
                onClick={() => onChange(value.filter((other) => other !== chosen))}
                className="flex size-5 items-center justify-center rounded-sm text-muted-foreground hover:text-foreground"
              >
                <X aria-hidden className="size-3" />
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}
