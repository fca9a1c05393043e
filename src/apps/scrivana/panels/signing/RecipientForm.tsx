import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { recipientRoles } from './recipients.ts'

interface Entry {
  name: string
  email: string
  role: string
}

interface RecipientFormProps {
  entry?: Entry
  /** Addresses of the others: one mailbox can't sign for two. */
  taken: readonly string[]
  submitLabel: string
  /** False when it wasn't saved; the entry then stays. */
  onSubmit: (entry: Entry) => Promise<boolean>
  onCancel?: () => void
}

const empty: Entry = { name: '', email: '', role: 'signer' }

export function RecipientForm({
  entry = empty,
  taken,
  submitLabel,
  onSubmit,
  onCancel,
}: RecipientFormProps) {
  const [typed, setTyped] = useState(entry)
  const change = (values: Partial<Entry>) => setTyped((held) => ({ ...held, ...values }))
  const submit = async () => {
    const next = { ...typed, name: typed.name.trim(), email: typed.email.trim().toLowerCase() }
    if (!next.name) return { name: 'Enter a name.' }
    if (next.email && !/^\S+@\S+$/.test(next.email)) return { email: 'This is no e-mail address.' }
    if (next.email && taken.includes(next.email)) {
      return { email: 'Another recipient has this address.' }
    }
    if (await onSubmit(next)) setTyped(empty)
    return undefined
  }
  return (
    <Form onSubmit={submit} className="gap-3">
      <Field label="Name" name="name">
        <Input
          autoFocus={entry !== empty}
          value={typed.name}
          onValueChange={(name) => change({ name })}
        />
      </Field>
      <Field label="E-mail" name="email">
        <Input type="text" value={typed.email} onValueChange={(email) => change({ email })} />
      </Field>
      <div className="flex items-end gap-2">
        <Select
          aria-label="Role"
          className="min-w-0 flex-1"
          options={recipientRoles}
          value={typed.role}
          onValueChange={(role) => change({ role })}
        />
        {onCancel && (
          <Button variant="ghost" onClick={onCancel}>
            Cancel
          </Button>
        )}
        <Button
          type="submit"
          variant={onCancel ? 'default' : 'outline'}
          disabled={!typed.name.trim()}
        >
          {submitLabel}
        </Button>
      </div>
    </Form>
  )
}
