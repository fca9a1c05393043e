import { useFrame } from '#core/frame/useFrame.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { contacts } from '../../trade/choices.ts'
import { ContactCard } from './ContactCard.tsx'
import { ContactList } from './ContactList.tsx'

export type ContactKind = 'customer' | 'vendor'

interface ContactsPageProps {
  kind: ContactKind
  /** Of the section. */
  place: string
}

/** Customers, or vendors: the list, or the card of the one that the address names. */
export function ContactsPage({ kind, place }: ContactsPageProps) {
  const { companyId } = useCompanyContext()
  const { detail, open } = useFrame()
  const { query } = contacts.useList(companyId)
  const show = (id?: string) => open(id ? `${place}/${id}` : place)
  if (!detail) return <ContactList kind={kind} onOpen={show} />
  return (
    <QueryView query={query} isEmpty={() => false} failure="The contact could not be loaded.">
      {(rows) => {
        const contact = rows.find(({ id }) => id === detail)
        return contact ? (
          <ContactCard key={detail} kind={kind} contact={contact} onClose={() => show()} />
        ) : (
          <ContactList kind={kind} onOpen={show} />
        )
      }}
    </QueryView>
  )
}
