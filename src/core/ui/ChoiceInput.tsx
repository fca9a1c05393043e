import type { ReactNode } from 'react'
import { Combobox } from './Combobox.tsx'
import { Select } from './Select.tsx'

interface ChoiceInputProps {
  choices: readonly { value: string; label: string }[]
  /** Null shows the placeholder. */
  value: string | null
  onChange: (value: string) => void
  placeholder?: ReactNode
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

/** More than a menu shows well, such as people. */
const longList = 12

/** One of some choices: a menu, or with many of them a list that is searched. */
export function ChoiceInput({ choices, onChange, ...props }: ChoiceInputProps) {
  if (choices.length <= longList) {
    return <Select {...props} options={[...choices]} onValueChange={onChange} />
  }
  const options = choices.map(({ value, label }) => ({ value, text: label }))
  return <Combobox {...props} options={options} onValueChange={onChange} />
}
