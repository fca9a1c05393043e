/*
 * Edits a contact's company or phone in place. `useDraft` holds the text and calls back to save;
 * the trimmed text goes to `updateContact`, along with the value seen before where the draft hands
 * one over.
 */
import { Input } from '#core/ui/Input.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import type { Contact } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'

interface ContactCellProps {
  contact: Contact
  field: 'company' | 'phone'
}

/** What stands in a contact's cell while the table is edited. */
export function ContactCell({ contact, field }: ContactCellProps) {
  const { updateContact } = useCrm()
  const draft = useDraft(contact[field], (text, seen) =>
    updateContact(
      contact.id,
      { [field]: text.trim() },
      seen === undefined ? undefined : { [field]: seen },
    ),
  )
  const label = field === 'company' ? 'Company' : 'Phone'
  return (
    <Input {...draft} aria-label={`${label} of ${contact.name || contact.email}`} className="h-7" />
  )
}
