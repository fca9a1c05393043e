import { type ReactNode, useState } from 'react'
import { hasErrors } from '#core/ui/Form.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { changesOf } from '#lib/changes.ts'
import {
  fromForm,
  isAsked,
  keepForNext,
  mistakesIn,
  toForm,
  unaskedIn,
  withTyped,
} from './formValues.ts'
import { RegisterInput } from './RegisterInput.tsx'
import type { Entry, Register } from './register.ts'

interface RegisterDialogProps<Row extends Entry> {
  register: Register<Row>
  /** Whose entries they are, such as a workspace's id. */
  scopeId: string
  /** The entry to change; a new one without it. */
  entry?: Row
  /** What else can be done to the entry, beside the buttons. */
  aside?: ReactNode
  onClose: () => void
}

/** Adds an entry, or changes the one given. Only what differs is written. */
export function RegisterDialog<Row extends Entry>({
  register,
  scopeId,
  entry,
  aside,
  onClose,
}: RegisterDialogProps<Row>) {
  const { fields, noun, records, refusal } = register
  const [values, setValues] = useState(() => toForm(register, entry))

  const shown = fields.filter(
    (field) => isAsked(field, values) && field.form !== (entry ? 'add' : 'change'),
  )

  const save = async () => {
    // Nobody can fill in what isn't shown.
    const mistakes = mistakesIn({ ...register, fields: shown }, values)
    if (hasErrors(mistakes)) return mistakes
    const stored = fromForm(register, values)
    if (!entry) {
      // Columns without a value keep the database's own default.
      const given = Object.entries({ ...unaskedIn(register), ...stored }).filter(
        ([, value]) => value !== null,
      )
      try {
        await records.add({ [records.scope]: scopeId, ...Object.fromEntries(given) } as never)
      } catch (error) {
        if (refusal && error instanceof Error) error.message = `${refusal}. ${error.message}`
        throw error
      }
      return keepForNext(register, values)
    }
    const opened = fromForm(register, toForm(register, entry))
    const changed = changesOf(opened, stored)
    if (!changed) return
    const change = { id: entry.id, ...changed } as never
    const seen = Object.keys(changed).map((key) => [key, entry[key as keyof Row] ?? null])
    await (records.merge?.(change, Object.fromEntries(seen) as never) ?? records.update(change))
  }

  return (
    <FormDialog
      title={entry ? `Edit ${noun}` : `Add ${noun}`}
      submitLabel={entry ? 'Save' : `Add ${noun}`}
      aside={aside}
      onSubmit={save}
      onClose={onClose}
    >
      {shown.map((field) => (
        <RegisterInput
          key={field.key}
          field={field}
          values={values}
          onChange={(value) =>
            setValues((before) =>
              entry
                ? { ...before, [field.key]: value }
                : withTyped(register, before, field.key, value),
            )
          }
        />
      ))}
    </FormDialog>
  )
}
