import { UserPlus } from 'lucide-react'
import { useMemo, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { contacts } from './choices.ts'

export type FinanceContact = Row<'ledgra_contacts'>

const adding = 'new'

interface ContactPickerProps {
  kind: 'customer' | 'vendor'
  value: string | null
  onValueChange: (contact: FinanceContact | null) => void
  /** A new one is on its way: whoever saves at once waits for it. Ends with nothing if it was refused. */
  onAdding?: (added: Promise<FinanceContact | undefined>) => void
  id?: string
  autoFocus?: boolean
  'aria-label'?: string
}

/** A customer or vendor, found by name, company or address. A name that is new becomes one at once. */
export function ContactPicker({
  kind,
  value,
  onValueChange,
  onAdding,
  ...field
}: ContactPickerProps) {
  const { companyId } = useCompanyContext()
  const { rows, query } = contacts.useList(companyId)
  const isRead = query.data !== undefined
  const [latest, setLatest] = useState<FinanceContact>()
  // One that was just added is known before the list has it.
  const chosen = [...rows, ...(latest ? [latest] : [])].find(({ id }) => id === value)
  const [typed, setTyped] = useState<string>()
  const name = typed?.trim() ?? ''
  const isKnown = rows.some((contact) => contact.name.toLowerCase() === name.toLowerCase())

  const suggestions = useMemo(() => {
    const known = rows
      .filter(
        ({ contact_type, is_active }) =>
          is_active && (contact_type === kind || contact_type === 'both'),
      )
      .map((contact) => ({
        id: contact.id,
        text: contact.name,
        keywords: [contact.company_name, contact.email].filter(Boolean).join(' '),
        detail: contact.email,
      }))
    // Until all are read, somebody who is there already would be added once more.
    if (!name || isKnown || !isRead) return known
    const icon = <UserPlus aria-hidden className="size-4 text-primary" />
    return [...known, { id: adding, text: `Add “${name}”`, keywords: name, isNew: true, icon }]
  }, [rows, kind, name, isKnown, isRead])

  const add = async () => {
    const added = await contacts.add({ company_id: companyId!, name, contact_type: kind })
    setLatest(added)
    setTyped(undefined)
    onValueChange(added)
    return added
  }
  const pick = (id: string) => {
    if (id === adding) {
      const added = add().catch(() => undefined)
      onAdding?.(added)
      return
    }
    setTyped(undefined)
    onValueChange(rows.find((contact) => contact.id === id) ?? null)
  }

  return (
    <SuggestInput
      {...field}
      placeholder={kind === 'customer' ? 'Customer' : 'Vendor'}
      value={typed ?? chosen?.name ?? ''}
      onValueChange={(text) => {
        setTyped(text)
        // A name that is being changed is nobody's yet.
        if (chosen && text !== chosen.name) onValueChange(null)
      }}
      onPick={pick}
      suggestions={suggestions}
    />
  )
}
