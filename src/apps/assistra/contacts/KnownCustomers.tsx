/*
 * Offers up to four existing customers for what is being typed, as buttons that hand the chosen
 * one to onChoose, and renders nothing when there are none.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { useSettled } from '#core/ui/useSettled.ts'
import { type Contact, useHelpdeskContacts } from '../records/contacts.ts'

interface KnownCustomersProps {
  search: string
  onChoose: (contact: Contact) => void
}

/** Those who could be meant, so that nobody is entered twice. */
export function KnownCustomers({ search, onChoose }: KnownCustomersProps) {
  const sought = useSettled(search)
  const { contacts } = useHelpdeskContacts(sought)
  // Both texts need at least two characters. Checking search hides the offers as soon as the field
  // is cleared; checking sought keeps out contacts that were looked up for a text still too short.
  const found = search.length > 1 && sought.length > 1 ? contacts.slice(0, 4) : []
  if (found.length === 0) return null
  return (
    <div className="col-span-2 flex flex-wrap items-center gap-1.5">
      <span className="text-muted-foreground text-xs">Do you mean</span>
      {found.map((contact) => (
        <button key={contact.id} type="button" onClick={() => onChoose(contact)}>
          <Badge tone="outline" className="max-w-60 hover:bg-muted">
            <span className="truncate">
              {contact.name}
              {contact.email && ` · ${contact.email}`}
            </span>
          </Badge>
        </button>
      ))}
    </div>
  )
}
