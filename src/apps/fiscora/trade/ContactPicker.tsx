import { UserPlus } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { useLookUp } from '#core/ui/lookUp.ts'
import { SuggestInput } from '#core/ui/SuggestInput.tsx'
import { matchesSearch, nameKey } from '#lib/text.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { contacts } from './choices.ts'

export type FinanceContact = Row<'ledgra_contacts'>

const adding = 'new'

interface ContactPickerProps {
  kind: 'customer' | 'vendor'
  value: string | null
  onValueChange: (contact: FinanceContact | null) => void
  id?: string
  autoFocus?: boolean
  'aria-label'?: string
}

const offered = (contacts: readonly FinanceContact[], kind: ContactPickerProps['kind']) =>
  contacts.filter(
    ({ contact_type, is_active }) =>
      is_active && (contact_type === kind || contact_type === 'both'),
  )

const holds =
  (typed: string) =>
  ({ name, company_name, email }: FinanceContact) =>
    matchesSearch(typed, [name, company_name, email])

/** A customer or vendor, found by name, company or address. A name that is new becomes one at once. */
export function ContactPicker({ kind, value, onValueChange, ...field }: ContactPickerProps) {
  const { companyId } = useCompanyContext()
  const { rows, query } = contacts.useList(companyId)
  const isRead = query.data !== undefined
  const [latest, setLatest] = useState<FinanceContact>()
  // One that was just added is known before the list has it.
  const chosen = [...rows, ...(latest ? [latest] : [])].find(({ id }) => id === value)
  const [typed, setTyped] = useState<string>()
  const name = typed?.trim() ?? ''
  const isKnown = rows.some((contact) => nameKey(contact.name) === nameKey(name))

  const suggestions = useMemo(() => {
    const known = offered(rows, kind).map((contact) => ({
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

  const take = (contact: FinanceContact | null) => {
    setTyped(undefined)
    onValueChange(contact)
  }
  /** One that is on its way, for whoever saves at once. */
  const beingAdded = useRef<Promise<void>>(undefined)
  const add = () => {
    beingAdded.current = contacts
      .add({ company_id: companyId!, name, contact_type: kind })
      .then((added) => {
        setLatest(added)
        take(added)
      })
      .finally(() => {
        beingAdded.current = undefined
      })
    return beingAdded.current
  }
  const pick = (id: string) => {
    // Its refusal is told where it is written.
    if (id === adding) add().catch(() => {})
    else take(rows.find((contact) => contact.id === id) ?? null)
  }
  /** Somebody typed a name and went on: the only one who is called so, or nobody who is known yet. */
  const findTyped = async () => {
    // The list may still be on its way.
    const { data: known } = isRead ? query : ((await query.refetch()) as typeof query)
    if (!known) throw new Error(`Whether “${name}” is known already could not be read. Try again.`)
    const called = known.filter((contact) => nameKey(contact.name) === nameKey(name))
    const [found, ...others] = offered(called, kind)
    if (found && others.length === 0) return take(found)
    if (called.length === 0 && !offered(known, kind).some(holds(name))) return add()
    throw new Error(`Choose which ${kind} you mean by “${name}”.`)
  }
  useLookUp(() => beingAdded.current ?? (name && !chosen ? findTyped() : undefined))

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
