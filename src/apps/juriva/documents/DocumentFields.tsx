/*
 * Draws the inputs for a paper's title, kind and matter. It keeps no state: values come in through
 * `form`, and each edit goes out through `onChange` for the parent to store.
 */
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { MatterInput } from '../parts/MatterInput.tsx'
import { documentTypes } from './documentKinds.ts'

export interface DocumentForm {
  title: string
  /**
   * A key of `documentTypes`, whose entries supply the choices with their labels and icons.
   */
  document_type: string
  /** Empty for a paper of no matter. */
  matter_id: string
}

interface DocumentFieldsProps {
  form: DocumentForm
  /**
   * Receives only the field that changed, such as `{ title }`, so the parent must merge it into
   * the form and not replace the form with it.
   */
  onChange: (values: Partial<DocumentForm>) => void
}

/** What is said about a paper, apart from its text. */
export function DocumentFields({ form, onChange }: DocumentFieldsProps) {
  return (
    <>
      <Field label="Title" name="title" className="col-span-2">
        <Input value={form.title} maxLength={500} onValueChange={(title) => onChange({ title })} />
      </Field>
      <Field label="Kind">
        <Select
          value={form.document_type}
          onValueChange={(document_type) => onChange({ document_type })}
          options={Object.entries(documentTypes).map(([value, { label, icon: Icon }]) => ({
            value,
            label,
            icon: <Icon aria-hidden />,
          }))}
        />
      </Field>
      <Field label="Matter" optional>
        <MatterInput
          value={form.matter_id}
          onValueChange={(matter_id) => onChange({ matter_id })}
        />
      </Field>
    </>
  )
}
