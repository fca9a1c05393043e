import { type Activity, type AmountOf, type Contact, type Deal, timeOf } from '#lib/deals/deal.ts'
import { rememberLast } from '#lib/rememberLast.ts'

export interface ContactFigures {
  count: number
  totalValue: number
  lastActivity: string | null
}

/**
 * Whose a deal is, as the contact's id: one that names nobody who is there belongs to whoever has its address, and one
 * without an address to nobody.
 */
export const buyerOf = rememberLast((contacts: readonly Contact[]) => {
  const ids = new Set(contacts.map(({ id }) => id))
  const byEmail = new Map(contacts.map(({ id, email }) => [email.toLowerCase(), id]))
  byEmail.delete('')
  return ({ contactId = '', contactEmail }: Deal) =>
    ids.has(contactId) ? contactId : byEmail.get(contactEmail.toLowerCase())
})

/** Each contact's deals and latest activity, by the contact's id. */
export function computeContactStats(
  contacts: readonly Contact[],
  deals: readonly Deal[],
  activities: readonly Activity[],
  amountOf: AmountOf,
): Map<string, ContactFigures> {
  const ownerOf = buyerOf(contacts)
  const figures = new Map<string, ContactFigures>()
  const owners = new Map<string, ContactFigures>()
  for (const deal of deals) {
    const id = ownerOf(deal)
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
