import { type Activity, type AmountOf, type Contact, type Deal, timeOf } from '#lib/deals/deal.ts'

export interface ContactFigures {
  count: number
  totalValue: number
  lastActivity: string | null
}

/**
 * Each contact's deals and latest activity, by the contact's id. A deal that names none belongs to whoever has its
 * address; one without an address to nobody.
 */
export function computeContactStats(
  contacts: readonly Contact[],
  deals: readonly Deal[],
  activities: readonly Activity[],
  amountOf: AmountOf,
): Map<string, ContactFigures> {
  const ids = new Set(contacts.map(({ id }) => id))
  const byEmail = new Map(contacts.map(({ id, email }) => [email.toLowerCase(), id]))
  byEmail.delete('')
  const figures = new Map<string, ContactFigures>()
  const owners = new Map<string, ContactFigures>()
  for (const deal of deals) {
    const { contactId = '', contactEmail } = deal
    const id = ids.has(contactId) ? contactId : byEmail.get(contactEmail.toLowerCase())
    if (!id) continue
    const own = figures.get(id) ?? { count: 0, totalValue: 0, lastActivity: null }
    own.count += 1
    own.totalValue += amountOf(deal) ?? 0
    figures.set(id, own)
    owners.set(deal.id, own)
  }
  for (const activity of activities) {
    const own = owners.get(activity.dealId)
    const at = timeOf(activity)
    if (own && (!own.lastActivity || at > own.lastActivity)) own.lastActivity = at
  }
  return figures
}
