import type { ReactNode } from 'react'
import { Checkbox } from './Checkbox.tsx'
import { OutsideField } from './Field.tsx'

interface Option {
  value: string
  label: ReactNode
  description?: ReactNode
  disabled?: boolean
}

interface CheckboxListProps {
  options: readonly Option[]
  /** What is ticked, in the order in which that happened. */
  value: readonly string[]
  onValueChange: (value: string[]) => void
}

/** Any number of a few choices. How they are laid out says what they stand in. */
export const CheckboxList = ({ options, value: chosen, onValueChange }: CheckboxListProps) =>
  options.map(({ value, label, description, disabled }) => (
    // Or a screen reader would call each of them like the field in which they stand.
    <OutsideField key={value}>
      <Checkbox
        label={label}
        description={description}
        disabled={disabled}
        checked={chosen.includes(value)}
        onCheckedChange={(isOn) =>
          onValueChange(isOn ? [...chosen, value] : chosen.filter((each) => each !== value))
        }
      />
    </OutsideField>
  ))
