import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import type { SelectOption } from '#lib/databases/model.ts'
import { readList } from '#lib/read.ts'
import { TagChip } from '../../pages/tags/TagChip.tsx'
import { toggled } from '../cells/nextLinks.ts'

interface OptionButtonsProps {
  options: readonly SelectOption[]
  chosen: (id: string) => boolean
  onPress: (id: string) => void
}

function OptionButtons({ options, chosen, onPress }: OptionButtonsProps): ReactNode {
  if (options.length === 0) return <p className="text-muted-foreground">No options available</p>
  return (
    <div className="flex flex-wrap gap-1">
      {options.map(({ id, name, color }) => (
        <button
          key={id}
          type="button"
          aria-pressed={chosen(id)}
          onClick={() => onPress(id)}
          className="rounded-sm"
        >
          <TagChip color={chosen(id) ? color : 'gray'}>
            {chosen(id) && <Check aria-hidden className="size-3" />}
            {name}
          </TagChip>
        </button>
      ))}
    </div>
  )
}

interface ChoiceProps {
  value: unknown
  options: readonly SelectOption[]
  onChange: (value: unknown) => void
}

export const SelectButtons = ({ value, options, onChange }: ChoiceProps) => (
  <OptionButtons
    options={options}
    chosen={(id) => id === value}
    onPress={(id) => onChange(id === value ? null : id)}
  />
)

export function MultiSelectButtons({ value, options, onChange }: ChoiceProps) {
  const ids = readList(value)
  return (
    <OptionButtons
      options={options}
      chosen={(id) => ids.includes(id)}
      onPress={(id) => onChange((now: unknown) => toggled(readList(now), id))}
    />
  )
}
