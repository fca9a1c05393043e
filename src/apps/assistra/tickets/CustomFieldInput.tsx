import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { CustomField } from '../records/aroundTicket.ts'

interface CustomFieldInputProps {
  field: CustomField
  value: string | null
  disabled: boolean
  onChange: (value: string | null) => unknown
}

/** A field of the workspace's own, by its type. Every value is stored as text. */
export function CustomFieldInput({ field, value, disabled, onChange }: CustomFieldInputProps) {
  const { name, field_type, options } = field
  if (field_type === 'checkbox') {
    return (
      <Checkbox
        label={name}
        disabled={disabled}
        checked={value === 'true'}
        onCheckedChange={(isChecked) => onChange(String(isChecked))}
      />
    )
  }
  return (
    <Field label={name}>
      {field_type === 'select' ? (
        <Select
          placeholder="Select..."
          disabled={disabled}
          value={value}
          onValueChange={onChange}
          options={(options ?? []).map((option) => ({ value: option, label: option }))}
        />
      ) : field_type === 'date' ? (
        <DatePicker disabled={disabled} value={value} onValueChange={onChange} />
      ) : (
        <TypedValue field={field} value={value} disabled={disabled} onChange={onChange} />
      )}
    </Field>
  )
}

/** Stored after a pause and on leaving, one after the other, so that the last words typed are those that stay. */
function TypedValue({ field, value, disabled, onChange }: CustomFieldInputProps) {
  const draft = useDraft(value ?? '', (text) => onChange(text || null))
  return (
    <Input
      {...draft}
      disabled={disabled}
      inputMode={field.field_type === 'number' ? 'decimal' : undefined}
      placeholder={field.field_type === 'number' ? undefined : `Enter ${field.name}...`}
    />
  )
}
