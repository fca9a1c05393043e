import { isObject, readObject, readOneOf, readText } from '#lib/read.ts'
import { matchesSearch } from '#lib/text.ts'
import { isSnoozed, isSolved, type ListedTicket, nextDeadline, ticketPriorities } from './ticket.ts'

export const ticketOwners = ['mine', 'nobody', 'everyone', 'snoozed'] as const

/** What a list shows. "all" is no filter; "unsolved" is what still has to be done. */
export interface TicketFilters {
  whose: (typeof ticketOwners)[number]
  status: string
  priority: string
  tag: string
  searchQuery: string
}

export const usualFilters: TicketFilters = {
  whose: 'everyone',
  status: 'unsolved',
  priority: 'all',
  tag: 'all',
  searchQuery: '',
}

/** Filters as they were stored, perhaps as JSON text, or by a list that knew fewer of them. */
export function readTicketFilters(stored: unknown): TicketFilters {
  const { whose, status, priority, tag, searchQuery } = readObject(parsed(stored))
  return {
    whose: readOneOf(whose, ticketOwners, 'everyone'),
    status: readText(status, 'all') || 'all',
    priority: readText(priority, 'all') || 'all',
    tag: readText(tag, 'all') || 'all',
    searchQuery: readText(searchQuery, ''),
  }
}

export function parsed(stored: unknown): unknown {
  if (typeof stored !== 'string') return stored
  try {
    return JSON.parse(stored)
  } catch {
    return undefined
  }
}

/** How many of a saved view's filters say something. */
export const countFilters = (filters: unknown): number =>
  isObject(filters)
    ? Object.entries(filters).filter(([key, value]) =>
        Array.isArray(value)
          ? value.length > 0
          : value && value !== 'all' && !(key === 'whose' && value === 'everyone'),
      ).length
    : 0

export const ticketSorts = {
  first: 'Answer first',
  newest: 'Newest',
  oldest: 'Oldest',
  updated: 'Last changed',
  priority: 'Priority',
} as const
export type TicketSort = keyof typeof ticketSorts

export const readTicketSort = (stored: unknown): TicketSort =>
  readOneOf(stored, Object.keys(ticketSorts) as TicketSort[], 'newest')

interface Reader {
  userId: string
  /** Those who can have tickets: what anybody else has is nobody's. */
  agents: ReadonlySet<string>
  now: number
}

export const isNobodys = (
  { assignee_id }: Pick<ListedTicket, 'assignee_id'>,
  agents: ReadonlySet<string>,
): boolean => assignee_id === null || !agents.has(assignee_id)

/** Whether a ticket is whose it should be, and of the kind that is looked for, whatever became of it. */
export const isMeant = (
  ticket: ListedTicket,
  { whose, priority, tag }: TicketFilters,
  { userId, agents }: Reader,
): boolean =>
  (whose !== 'mine' || ticket.assignee_id === userId) &&
  (whose !== 'nobody' || isNobodys(ticket, agents)) &&
  (priority === 'all' || ticket.priority === priority) &&
  (tag === 'all' || ticket.tags.includes(tag))

export function filterTickets<T extends ListedTicket>(
  tickets: readonly T[],
  filters: TicketFilters,
  reader: Reader,
): T[] {
  const { whose, status } = filters
  const search = filters.searchQuery.trim()
  return tickets.filter((ticket) => {
    if (!isMeant(ticket, filters, reader)) return false
    if (isSnoozed(ticket, reader.now) !== (whose === 'snoozed') && !search) return false
    if (status === 'unsolved' ? isSolved(ticket) : status !== 'all' && ticket.status !== status) {
      return false
    }
    const { subject, contact, tags, ticket_number } = ticket
    return matchesSearch(search, [
      subject,
      `#${ticket_number}`,
      contact?.name,
      contact?.email,
      ...tags,
    ])
  })
}

const rank = ({ priority }: ListedTicket) =>
  ticketPriorities.indexOf(priority as (typeof ticketPriorities)[number])
const byText = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
const newestFirst = (a: ListedTicket, b: ListedTicket) => byText(b.created_at, a.created_at)
/** Behind every date. */
const never = '~'

/** Nobody promised a time for it, and still it can't wait. */
const isPressing = (ticket: ListedTicket) =>
  ticket.waiting_since !== null &&
  rank(ticket) >= ticketPriorities.indexOf('urgent') &&
  !isSolved(ticket) &&
  nextDeadline(ticket) === undefined

const orders: Record<TicketSort, (a: ListedTicket, b: ListedTicket) => number> = {
  // What presses without a deadline, what is due next, then who is most pressed, then who has waited longest.
  first: (a, b) =>
    Number(isSolved(a)) - Number(isSolved(b)) ||
    Number(isPressing(b)) - Number(isPressing(a)) ||
    byText(nextDeadline(a) ?? never, nextDeadline(b) ?? never) ||
    Number(!a.waiting_since) - Number(!b.waiting_since) ||
    rank(b) - rank(a) ||
    byText(a.waiting_since ?? a.created_at, b.waiting_since ?? b.created_at),
  newest: newestFirst,
  oldest: (a, b) => newestFirst(b, a),
  updated: (a, b) => byText(b.updated_at, a.updated_at),
  priority: (a, b) => rank(b) - rank(a) || newestFirst(a, b),
}

export const sortTickets = <T extends ListedTicket>(tickets: readonly T[], sort: TicketSort): T[] =>
  tickets.toSorted((a, b) => orders[sort](a, b) || byText(a.id, b.id))
