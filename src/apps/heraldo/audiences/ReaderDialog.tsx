import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { isEmail } from '#lib/email.ts'
import { type Reader, readers } from '../records/audiences.ts'

interface ReaderDialogProps {
  workspaceId: string
  reader?: Reader
  onClose: () => void
}

/** One reader, typed in by hand. */
export function ReaderDialog({ workspaceId, reader, onClose }: ReaderDialogProps) {
  const [email, setEmail] = useState(reader?.email ?? '')
  const [firstName, setFirstName] = useState(reader?.first_name ?? '')
  const [lastName, setLastName] = useState(reader?.last_name ?? '')
  const [phone, setPhone] = useState(reader?.phone ?? '')
  const [tags, setTags] = useState(reader?.tags.join(', ') ?? '')
  const save = async () => {
    const address = email.trim().toLowerCase()
    if (!isEmail(address)) return { email: 'Write it like ann@example.com.' }
    await readers.save(reader, {
      workspace_id: workspaceId,
      email: address,
      first_name: firstName.trim() || null,
      last_name: lastName.trim() || null,
      phone: phone.trim() || null,
      tags: tags.split(',').flatMap((tag) => tag.trim() || []),
    })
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
    </FormDialog>
  )
}
