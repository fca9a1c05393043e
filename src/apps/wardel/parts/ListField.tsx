/*
 * Joins an array of texts with line breaks for a textarea and splits what is typed at each change.
 * Blank lines stay in the array, or nobody could begin a new line; SettingForm drops them on
 * saving.
 */
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'

interface ListFieldProps {
  label: React.ReactNode
  name: string
  help?: string
  placeholder?: string
  value: readonly string[]
  onChange: (lines: string[]) => void
}

/** A list of short texts, one a line. */
export function ListField({ value, onChange, placeholder, ...field }: ListFieldProps) {
  return (
    <Field {...field}>
      <Textarea
        name={field.name}
        placeholder={placeholder}
        value={value.join('\n')}
        onChange={(event) => onChange(event.target.value.split('\n'))}
      />
    </Field>
  )
}
