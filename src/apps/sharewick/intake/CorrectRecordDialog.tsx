import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFields } from '../parts/useFields.ts'

export interface EntityField {
  key: string
  label: string
  /** "times" is a multiple of a price. */
  kind: 'text' | 'email' | 'count' | 'money' | 'times' | 'day' | 'choice'
  options?: { value: string; label: string }[]
  required?: boolean
}

export const isFigure = (kind: EntityField['kind']): boolean =>
  kind === 'count' || kind === 'money' || kind === 'times'

interface CorrectRecordDialogProps {
  fields: readonly EntityField[]
  values: Record<string, unknown>
  /** Fields that the file left open. */
  assumed: readonly string[]
  onSave: (values: Record<string, string | number | null>) => void
  onClose: () => void
}

/** Corrects one record of a file before it is imported. */
export function CorrectRecordDialog({
  fields,
  values,
  assumed,
  onSave,
  onClose,
}: CorrectRecordDialogProps) {
  const [form, set] = useFields<Record<string, string>>(() =>
    Object.fromEntries(fields.map(({ key }) => [key, String(values[key] ?? '')])),
  )
  const save = async () => {
    onSave(
      Object.fromEntries(
        fields.map(({ key, kind }) => {
          const text = form[key]?.trim() ?? ''
          return [key, isFigure(kind) ? Number(text || 0) : text || null]
        }),
      ),
    )
  }
  return (
    <FormDialog
      title={String(values[fields[0]?.key ?? ''] ?? 'Record')}
      description="Changes what is imported, not the file."
      submitLabel="Apply"
      onSubmit={save}
      onClose={onClose}
    >
      {fields.map(({ key, label, kind, options, required }) => {
        const text = form[key] ?? ''
        const change = (value: string) => set({ [key]: value })
        return (
          <Field
            key={key}
            name={key}
            label={label}
            help={assumed.includes(key) && 'Assumed, since the file doesn’t say.'}
          >
            {kind === 'choice' ? (
              <Select options={options ?? []} value={text} onValueChange={change} />
            ) : kind === 'day' ? (
              <DatePicker
                required={required}
                value={text || null}
                onValueChange={(day) => change(day ?? '')}
              />
            ) : isFigure(kind) ? (
              <NumericInput
                required={required}
                step={kind === 'count' ? '1' : 'any'}
                value={text}
                onChange={change}
              />
            ) : (
              <Input
                required={required}
                type={kind === 'email' ? 'email' : 'text'}
                value={text}
                onValueChange={change}
              />
            )}
          </Field>
        )
      })}
    </FormDialog>
  )
}
