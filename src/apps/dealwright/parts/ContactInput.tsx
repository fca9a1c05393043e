import { useDeferredValue, useMemo } from 'react'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import type { Contact } from '#lib/deals/deal.ts'
import { useCrm } from '../records/crm.ts'
import { firstMatches } from './firstMatches.ts'

interface ContactInputProps {
  value: string
  onValueChange: (name: string) => void
  /** Somebody who is known was chosen, and brings their address and company along. */
  onPick: (contact: Contact) => void
  onBlur?: () => void
  disabled?: boolean
  id?: string
}

const textsOf = ({ name, email, company }: Contact) => [name, email, company]

/** A customer's name: whatever is typed, or one of the contacts that it finds. */
export function ContactInput({ onPick, ...props }: ContactInputProps) {
  const { contacts } = useCrm()
  // Among very many, the search waits until nobody types.
  const search = useDeferredValue(props.value.trim())
  const found = useMemo(
    () => (search.length < 2 ? [] : firstMatches(contacts, [search], textsOf)),
    [contacts, search],
  )
  return (
    <SuggestInput
      {...props}
      isOftenNew
      suggestions={found.map(({ id, name, email, company }) => ({
        id,
        text: name || email,
        keywords: `${email} ${company}`,
        detail: company || email,
      }))}
      onPick={(id) => {
        const contact = found.find((each) => each.id === id)
        if (contact) onPick(contact)
      }}
    />
  )
}
