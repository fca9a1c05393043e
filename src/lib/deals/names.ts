import { normalizeEntityName, stripLegalSuffix } from '../compare/names.ts'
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

/** The contact that is meant: by id, address, name and company, or a name that only one has. */
export function findContactForDeal<C extends Pick<Contact, 'id' | 'name' | 'email' | 'company'>>(
  contacts: readonly C[],
  { contactId, contactEmail, contactName, companyName }: WantedContact,
): C | undefined {
  const byId = contactId && contacts.find(({ id }) => id === contactId)
  if (byId) return byId
  const email = normalizeContactName(contactEmail)
  const byEmail = email && contacts.find((each) => normalizeContactName(each.email) === email)
  if (byEmail) return byEmail
  const name = normalizeContactName(contactName)
  if (!name) return undefined
  const named = contacts.filter((each) => normalizeContactName(each.name) === name)
  const company = normalizeCompanyName(companyName)
  const colleague = company && named.find((each) => normalizeCompanyName(each.company) === company)
  return colleague || (named.length === 1 ? named[0] : undefined)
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
