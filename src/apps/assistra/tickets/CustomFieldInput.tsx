/*
 * Adapts a ticket's custom field to the shared field input. Stored text is converted to the value
 * that input takes, and each edit is turned back into text or null before it reaches onChange.
 */
import { CustomFieldInput as FieldInput } from '#core/fields/CustomFieldInput.tsx'
import { readFieldType } from '#core/fields/customField.ts'
import { Field } from '#core/ui/Field.tsx'
import type { CustomField } from '../records/aroundTicket.ts'

interface CustomFieldInputProps {
  field: CustomField
  value: string | null
  disabled: boolean
  onChange: (value: string | null) => unknown
}

/** A field of the workspace's own, by its type. Every value is stored as text. */
export function CustomFieldInput({ field, value, disabled, onChange }: CustomFieldInputProps) {
  const { id, name, field_type, options, is_required } = field
  // A checkbox works with a boolean: 'true' becomes true, while null and other text become false.
  // On the way back, unticking yields 'false', and null stays null instead of becoming the text
  // 'null'.
  const type = readFieldType(field_type)
  return (
    <Field label={name} layout={type === 'checkbox' ? 'row' : 'column'}>
      <FieldInput
        field={{
          id,
          name,
          type,
          options: options ?? [],
          isRequired: is_required,
          placeholder: `Enter ${name}...`,
        }}
        value={type === 'checkbox' ? value === 'true' : value}
        disabled={disabled}
        onChange={(next) => onChange(next === null ? null : String(next))}
      />
    </Field>
  )
}
