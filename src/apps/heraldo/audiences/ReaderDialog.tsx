/*
 * Adds or edits one reader in a form that includes the workspace's custom fields. Built-in fields
 * are saved whole, while custom fields are tracked as edits. A new reader gets them within the
 * same save; for an existing one they follow in a second call that carries only the edited fields.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail } from '#lib/email.ts'
import { readObject } from '#lib/read.ts'
import { type Reader, readers } from '../records/audiences.ts'
import { customFields } from '../records/content.ts'
import { type CustomField, storedEdits } from './customFields.ts'

interface ReaderDialogProps {
  workspaceId: string
  reader?: Reader
  onClose: () => void
}

/** Only what was typed, since a colleague or a program may write beside it. */
const correct = (p_id: string, p_known: ReturnType<typeof storedEdits>) =>
  write({
    run: () => callDatabase('heraldo_know_reader', { p_id, p_known }),
    changes: ['heraldo_subscribers'],
  })

/**
 * A new reader has nothing to clear, so nulls are left out. An empty string or a 0 would stay,
 * since only null is dropped.
 */
const withoutNulls = (values: ReturnType<typeof storedEdits>) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== null))

/** One reader, typed in by hand. */
export function ReaderDialog({ workspaceId, reader, onClose }: ReaderDialogProps) {
  // The reader fills these states only when the dialog mounts, so a later refresh of the row
  // doesn't overwrite what is being typed.
  const [email, setEmail] = useState(reader?.email ?? '')
  const [firstName, setFirstName] = useState(reader?.first_name ?? '')
  const [lastName, setLastName] = useState(reader?.last_name ?? '')
  const [phone, setPhone] = useState(reader?.phone ?? '')
  const [tags, setTags] = useState(reader?.tags.join(', ') ?? '')
  const further = customFields.useList(workspaceId).rows
  const known = readObject(reader?.custom_fields)
  // Holds only the fields touched in this dialog. The inputs show the edit first, then the stored
  // value, then nothing; a field emptied by hand stays empty because ?? passes over null and
  // undefined, not over "".
  const [edits, setEdits] = useState<Record<string, string>>({})
  const save = async () => {
    const address = email.trim().toLowerCase()
    // The key of the returned object matches the name of the email field, which ties the message
    // to that input. Nothing has been saved at this point.
    if (!isEmail(address)) return { email: 'Write it like ann@example.com.' }
    const stored = storedEdits(edits, further)
    // Emptied names and phone numbers are stored as null, not as empty text. Custom fields go
    // along only for a new reader, so that editing doesn't replace the whole set.
    await readers.save(reader, {
      workspace_id: workspaceId,
      email: address,
      first_name: firstName.trim() || null,
      last_name: lastName.trim() || null,
      phone: phone.trim() || null,
      tags: tags.split(',').flatMap((tag) => tag.trim() || []),
      ...(!reader && { custom_fields: withoutNulls(stored) }),
    })
    // Runs after the save, so a save that throws leaves the custom fields untouched. Without edits
    // the call is skipped.
    if (reader && Object.keys(stored).length > 0) await correct(reader.id, stored)
  }
  return (
    <FormDialog
      title={reader ? 'Edit reader' : 'Add reader'}
      submitLabel="Save"
      canSubmit={email.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Email" name="email" className="col-span-2">
        <Input type="email" value={email} onValueChange={setEmail} />
      </Field>
      <Field label="First name" optional>
        <Input value={firstName} onValueChange={setFirstName} />
      </Field>
      <Field label="Last name" optional>
        <Input value={lastName} onValueChange={setLastName} />
      </Field>
      <Field label="Phone" optional>
        <Input value={phone} onValueChange={setPhone} />
      </Field>
      <Field label="Tags" optional help="Parted by commas.">
        <Input value={tags} onValueChange={setTags} />
      </Field>
      {further.map((field) => (
        <Field key={field.id} label={field.label} optional>
          <FurtherInput
            field={field}
            value={edits[field.name] ?? String(known[field.name] ?? '')}
            onChange={(value) => setEdits({ ...edits, [field.name]: value })}
          />
        </Field>
      ))}
    </FormDialog>
  )
}

interface FurtherInputProps {
  field: CustomField
  value: string
  onChange: (value: string) => void
}

/** What a reader has in a field of the workspace's own. */
function FurtherInput({ field: { field_type, options }, value, onChange }: FurtherInputProps) {
  // Comes before the checks on the type, so a field with options is a select whatever its type.
  if (options?.length) {
    // The current value is added in case it is no longer among the options: with "a" and "b" on
    // offer and "c" stored, the choices are none, a, b and c. The set removes repeats, such as an
    // empty value.
    const choices = [...new Set(['', ...options, value])]
    return (
      <Select
        value={value}
        onValueChange={onChange}
        options={choices.map((option) => ({ value: option, label: option || 'None' }))}
      />
    )
  }
  if (field_type === 'number') {
    return <NumericInput step="0.01" allowNegative value={value} onChange={onChange} />
  }
  // An older text that is no day stays readable.
  if (field_type === 'date' && /^(\d{4}-\d\d-\d\d)?$/.test(value)) {
    // The picker uses null for no day where the form uses an empty string, so the value is
    // converted both ways.
    return <DatePicker value={value || null} onValueChange={(day) => onChange(day ?? '')} />
  }
  // Takes plain text, and also dates whose stored value doesn't have the form of a day.
  return <Input value={value} onValueChange={onChange} />
}
