import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { CustomFieldInput } from './CustomFieldInput.tsx'
import { CustomFieldManager } from './CustomFieldManager.tsx'
import { type CustomField, type FieldType, type FieldValue, fieldLooks } from './customField.ts'

const types = Object.keys(fieldLooks) as FieldType[]
const samples: CustomField[] = types.map((type, i) => ({
  id: type,
  name: [
    'Site',
    'Storeys',
    'Penalty',
    'Drawings',
    'Foreman',
    'Site office',
    'Handover',
    'Insured',
    'Region',
    'Trades',
  ][i]!,
  type,
  options: ['Oslo', 'Bergen', 'Trondheim'],
  isRequired: i === 0,
}))

/** Fields that people add to an app's records. The app keeps them, `entries.of('field')` for one, and their values. */
export default function CustomFields() {
  const [fields, setFields] = useState(samples)
  const [values, setValues] = useState<Record<string, FieldValue>>({ select: 'Oslo', number: 7 })
  return (
    <div className="grid max-w-5xl grid-cols-2 gap-10">
      <CustomFieldManager
        fields={{ data: fields, error: null, refetch: () => {} }}
        types={types}
        hint="What you want to know of each contract"
        loss="Contracts lose what was entered there."
        onSave={async (field, id) =>
          setFields(
            id
              ? fields.map((each) => (each.id === id ? { ...each, ...field } : each))
              : [...fields, { ...field, id: crypto.randomUUID() }],
          )
        }
        onRemove={(id) => setFields(fields.filter((field) => field.id !== id))}
        onReorder={setFields}
      />
      <div className="flex flex-col gap-3">
        {fields.map((field) => (
          <Field key={field.id} label={field.name}>
            <CustomFieldInput
              field={field}
              currency="NOK"
              value={values[field.id] ?? null}
              onChange={(value) => setValues((before) => ({ ...before, [field.id]: value }))}
            />
          </Field>
        ))}
      </div>
    </div>
  )
}
