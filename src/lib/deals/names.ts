import { normalizeEntityName, stripLegalSuffix } from '../compare/names.ts'
import { rememberLast } from '../rememberLast.ts'
import type { Contact, Deal } from './deal.ts'

/** For people, addresses and titles: two that give the same text are the same. */
export const normalizeContactName = (text: string | undefined): string =>
  text?.includes('@') ? text.trim().toLowerCase() : normalizeEntityName(text ?? '')

const known = new Map<string, string>()

/** "Müller GmbH" and "MULLER" are one company. Lists ask for the same names again and again. */
export function normalizeCompanyName(name: string | undefined): string {
  if (!name) return ''
  let key = known.get(name)
  if (key === undefined) {
    if (known.size > 50_000) known.clear()
    key = stripLegalSuffix(normalizeEntityName(name))
    known.set(name, key)
  }
  return key
}

/** A company is its name. */
export const companyIdFromName = (name: string | undefined): string | undefined =>
  normalizeCompanyName(name).replaceAll(' ', '-') || undefined

/** As it is shown and stored. */
export const cleanCompanyName = (name: string): string => name.trim().replace(/\s+/g, ' ')

interface WantedContact {
  contactId?: string
  contactEmail?: string
  contactName?: string
  companyName?: string
}

type Person = Pick<Contact, 'id' | 'name' | 'email' | 'company'>

/** Who has which id, address and name, since a file asks for thousands of deals. */
const indexOf = rememberLast((contacts: readonly Person[]) => {
  const byId = new Map<string, Person>()
  const byEmail = new Map<string, Person>()
  for (const contact of contacts) {
    const email = normalizeContactName(contact.email)
    if (!byId.has(contact.id)) byId.set(contact.id, contact)
    if (email && !byEmail.has(email)) byEmail.set(email, contact)
  }
  return { byId, byEmail, byName: Map.groupBy(contacts, ({ name }) => normalizeContactName(name)) }
})

/** The contact that is meant: by id, address, name and company, or a name that only one has. */
export function findContactForDeal<C extends Person>(
  contacts: readonly C[],
  { contactId = '', contactEmail, contactName, companyName }: WantedContact,
): C | undefined {
  const { byId, byEmail, byName } = indexOf(contacts)
  const known = byId.get(contactId) ?? byEmail.get(normalizeContactName(contactEmail))
  if (known) return known as C
  const name = normalizeContactName(contactName)
  const named = (name && byName.get(name)) || []
  const company = normalizeCompanyName(companyName)
  const colleague = company && named.find((each) => normalizeCompanyName(each.company) === company)
  return (colleague || (named.length === 1 ? named[0] : undefined)) as C | undefined
}

/**
 * Whose a deal is once its contact's name or address was typed anew: an address says it, then a name. Who has
 * neither of them any more has lost the deal.
 */
export function findContactAfterEdit<C extends Person>(
  contacts: readonly C[],
  { contactId, contactEmail, contactName, companyName }: WantedContact,
): C | undefined {
  const before = contactId ? findContactForDeal(contacts, { contactId }) : undefined
  const isSame = (a?: string, b?: string) =>
    normalizeContactName(a) !== '' && normalizeContactName(a) === normalizeContactName(b)
  if (isSame(before?.email, contactEmail)) return before
  const byEmail = findContactForDeal(contacts, { contactEmail })
  if (byEmail || isSame(before?.name, contactName)) return byEmail ?? before
  return findContactForDeal(contacts, { contactName, companyName })
}

/** Completes a deal's contact and company from the contacts. What it says itself stays. */
export function linkDealContact<
  D extends Pick<Deal, 'contactName' | 'contactEmail' | 'companyName'> & Partial<Deal>,
>(deal: D, contacts: readonly Contact[]): D {
  const match = findContactForDeal(contacts, deal)
  const companyName = cleanCompanyName(deal.companyName || match?.company || '')
  return {
    ...deal,
    contactId: deal.contactId || match?.id,
    contactName: deal.contactName || match?.name || '',
    contactEmail: deal.contactEmail || match?.email || '',
    companyName,
    companyId: companyIdFromName(companyName),
  }
}
