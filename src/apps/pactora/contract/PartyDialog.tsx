/*
 * Adds a party to a contract or edits one, depending on whether `party` is given. The form holds
 * plain strings while somebody types; `save` trims and checks them, turns empty optional fields
 * into null and hands the row to `parties.save` together with the party it started from.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { type ContractParty, parties } from '../records/parties.ts'
import { roleOptions } from '../wizard/ContractPartiesStep.tsx'

interface PartyDialogProps {
  contractId: string
  party: ContractParty | undefined
  /** How many there are already: a new one signs after them. */
  count: number
  onClose: () => void
}

export function PartyDialog({ contractId, party, count, onClose }: PartyDialogProps) {
  // Filled once, when the dialog mounts; a later change of `party` doesn't reach the form. A new
  // party gets the place after the others: with a `count` of 2 the field starts at "3".
  const [form, setForm] = useState({
    name: party?.name ?? '',
    email: party?.email ?? '',
    company: party?.company ?? '',
    role: party?.role ?? 'counterparty',
    sequence: String(party?.sequence ?? count + 1),
  })
  // Merges into the state as it is at that moment, so that two changes in a row don't undo each
  // other.
  const change = (values: Partial<typeof form>) => setForm((held) => ({ ...held, ...values }))
  const save = async () => {
    // Normalised before the check, so that the address that is tested is also the one that is
    // stored. An empty one passes, since only the name is required.
    const email = normalizeEmail(form.email)
    if (!form.name.trim()) return { name: 'Enter a name.' }
    if (email && !isEmail(email)) return { email: 'This is no e-mail address.' }
    // An emptied number falls back to `count + 1`, for an existing party too: with three parties,
    // clearing the field saves 4. The string "0" isn't empty and is saved as 0.
    await parties.save(party, {
      contract_id: contractId,
      name: form.name.trim(),
      email: email || null,
      company: form.company.trim() || null,
      role: form.role,
      sequence: Number(form.sequence || count + 1),
    })
  }
  return (
    <FormDialog
      title={party ? 'Edit party' : 'Add party'}
      submitLabel="Save"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" name="name">
        <Input
          value={form.name}
          placeholder="Full name"
          onValueChange={(name) => change({ name })}
        />
      </Field>
      <Field label="Email" name="email" help="Gets the link to sign.">
        <Input
          type="text"
          inputMode="email"
          value={form.email}
          placeholder="name@company.com"
          onValueChange={(email) => change({ email })}
        />
      </Field>
      <Field label="Company">
        <Input value={form.company} onValueChange={(company) => change({ company })} />
      </Field>
      <Field label="Role">
        <Select
          value={form.role}
          options={roleOptions}
          onValueChange={(role) => change({ role })}
        />
      </Field>
      <Field label="Signs as number" className="w-32">
        <NumericInput value={form.sequence} onChange={(sequence) => change({ sequence })} />
      </Field>
    </FormDialog>
  )
}
