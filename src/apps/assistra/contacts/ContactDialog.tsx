/*
 * Shows a form for a new customer or an existing one, held as plain text until it is submitted.
 * Submitting checks the name and the e-mail, trims what was typed, and reduces an edit to the
 * fields that differ from the contact the dialog was given. While a new customer is typed,
 * KnownCustomers can offer somebody already entered, who is then handed to onSaved in place of a
 * new record.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { changesOf } from '#lib/changes.ts'
import { isEmail } from '#lib/email.ts'
import { type Contact, contactRecords } from '../records/contacts.ts'
import { useHelpdesk } from '../records/desk.ts'
import { KnownCustomers } from './KnownCustomers.tsx'

interface ContactDialogProps {
  /** Without one, a new customer. */
  contact?: Contact
  onSaved?: (contact: { id: string }) => void
  onClose: () => void
}

export function ContactDialog({ contact, onSaved, onClose }: ContactDialogProps) {
  const { workspaceId = '' } = useHelpdesk()
  // Taken from contact on the first render only, so a contact that changes while the dialog is
  // open does not overwrite the typing. Null becomes empty text for the inputs, and blank text
  // becomes null again on submit.
  const [values, setValues] = useState({
    name: contact?.name ?? '',
    email: contact?.email ?? '',
    phone: contact?.phone ?? '',
    company: contact?.company ?? '',
    notes: contact?.notes ?? '',
  })
  // The key picks the value and also names the field, which has to match the keys of the mistakes
  // returned on submit.
  const line = (key: 'name' | 'email' | 'phone' | 'company', label: string) => (
    <Field label={label} name={key} optional={key !== 'name'}>
      <Input
        value={values[key]}
        onValueChange={(text) => setValues({ ...values, [key]: text })}
        autoComplete="off"
      />
    </Field>
  )
  return (
    <FormDialog
      title={contact ? 'Customer' : 'New customer'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        const mistakes = {
          name: values.name.trim() ? undefined : 'Enter a name.',
          email:
            values.email.trim() && !isEmail(values.email.trim())
              ? 'Write it like name@example.com.'
              : undefined,
        }
        // Ends the submit before anything is written. A blank e-mail is no mistake, a blank name
        // is.
        if (mistakes.name || mistakes.email) return mistakes
        const row = {
          name: values.name.trim(),
          email: values.email.trim() || null,
          phone: values.phone.trim() || null,
          company: values.company.trim() || null,
          notes: values.notes.trim() || null,
        }
        if (!contact) {
          return onSaved?.(await contactRecords.add({ workspace_id: workspaceId, ...row }))
        }
        // What a colleague noted meanwhile stays.
        const changed = changesOf<Contact>(contact, row)
        onSaved?.(changed ? await contactRecords.update({ id: contact.id, ...changed }) : contact)
      }}
    >
      {line('name', 'Name')}
      {line('email', 'E-mail')}
      {!contact && onSaved && (
        <KnownCustomers
          search={values.email.trim() || values.name.trim() || values.phone.trim()}
          onChoose={(known) => {
            // Choosing somebody known goes past the submit, so what was typed is dropped and no
            // record is added.
            onSaved(known)
            onClose()
          }}
        />
      )}
      {line('phone', 'Phone')}
      {line('company', 'Company')}
      <Field
        label="Notes"
        help="Only you and your colleagues see them."
        optional
        className="col-span-2"
      >
        <Textarea
          value={values.notes}
          onChange={({ target }) => setValues({ ...values, notes: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
