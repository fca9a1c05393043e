/*
 * Adds a contact or edits one, with the same form for both. The draft is filled once from the
 * contact when the dialog mounts, and typing changes nothing but the draft. On submit the texts
 * are cleaned and checked; then a new contact is added whole, while an existing one gets just the
 * fields that differ.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { Contact } from '#lib/deals/deal.ts'
import { cleanCompanyName } from '#lib/deals/names.ts'
import { isEmail } from '#lib/email.ts'
import { useCrm } from '../records/crm.ts'

type ContactDraft = Pick<Contact, 'name' | 'email' | 'phone' | 'company'>

interface AddContactDialogProps {
  /** The one that is changed; without it, one is added. */
  contact?: Contact
  onClose: () => void
}

export function AddContactDialog({ contact, onClose }: AddContactDialogProps) {
  const { addContacts, updateContact } = useCrm()
  const [draft, setDraft] = useState<ContactDraft>({
    name: contact?.name ?? '',
    email: contact?.email ?? '',
    phone: contact?.phone ?? '',
    company: contact?.company ?? '',
  })
  // Binds an input to one key of the draft. The change builds on the latest draft and not on the
  // rendered one, so two changes in quick succession don't undo each other.
  const field = (key: keyof ContactDraft) => ({
    value: draft[key],
    onChange: ({ target }: { target: { value: string } }) =>
      setDraft((before) => ({ ...before, [key]: target.value })),
  })
  return (
    <FormDialog
      title={contact ? 'Edit contact' : 'Add contact'}
      submitLabel={contact ? 'Save' : 'Add contact'}
      description={contact ? undefined : 'Deals with the same address are linked by themselves.'}
      onClose={onClose}
      onSubmit={() => {
        // Trimmed before the checks, so an address of blanks counts as empty and not as a wrong
        // one.
        const email = draft.email.trim()
        const wanted = {
          name: draft.name.trim(),
          email,
          phone: draft.phone.trim(),
          company: cleanCompanyName(draft.company),
        }
        // One of the two is enough. The key of a returned message is the name of the field it
        // belongs to.
        if (!wanted.name && !email) return { name: 'Enter a name or an address.' }
        if (email && !isEmail(email)) return { email: 'This is no e-mail address.' }
        if (!contact) addContacts([wanted])
        else {
          // What a colleague changed meanwhile stays.
          const changed = Object.entries(wanted).filter(
            ([key, value]) => value !== contact[key as keyof ContactDraft],
          )
          // With nothing changed, nothing is written. If the phone alone was edited, the update is
          // { phone } and leaves the name, address and company as they are stored.
          if (changed.length) updateContact(contact.id, Object.fromEntries(changed))
        }
        // No messages means that the form was accepted.
        return {}
      }}
    >
      <Field label="Name" name="name" className="col-span-2">
        <Input {...field('name')} />
      </Field>
      <Field label="E-mail" name="email" optional>
        <Input type="email" {...field('email')} />
      </Field>
      <Field label="Phone" optional>
        <Input type="tel" {...field('phone')} />
      </Field>
      <Field label="Company" optional className="col-span-2">
        <Input {...field('company')} />
      </Field>
    </FormDialog>
  )
}
