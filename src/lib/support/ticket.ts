/** What a ticket can be, in the order in which people go through it. */
export const ticketStatuses = ['new', 'open', 'pending', 'on_hold', 'resolved', 'closed'] as const
export type TicketStatus = (typeof ticketStatuses)[number]

/** From the least to the most pressing. */
export const ticketPriorities = ['low', 'medium', 'high', 'urgent', 'critical'] as const
export type TicketPriority = (typeof ticketPriorities)[number]

export const ticketChannels = ['email', 'form', 'phone', 'chat', 'social', 'other'] as const

/** "on_hold" as "On Hold". */
export const statusWords = (status: string): string =>
  status.replaceAll('_', ' ').replace(/\b[a-z]/g, (letter) => letter.toUpperCase())

/** A ticket as lists and rules look at it. */
export interface ListedTicket {
  id: string
  ticket_number: number
  subject: string
  status: string
  priority: string
  tags: readonly string[]
  assignee_id: string | null
  snoozed_until: string | null
  waiting_since: string | null
  first_response_at: string | null
  first_response_due: string | null
  resolution_due: string | null
  created_at: string
  updated_at: string
  contact: { name: string; email: string | null } | null
}

export const isSnoozed = (ticket: Pick<ListedTicket, 'snoozed_until'>, now: number): boolean =>
  ticket.snoozed_until !== null && Date.parse(ticket.snoozed_until) > now

export const isSolved = ({ status }: Pick<ListedTicket, 'status'>): boolean =>
  status === 'resolved' || status === 'closed'

/** By when somebody has to act; nothing while the customer is awaited, or without a promise. */
export function nextDeadline(ticket: ListedTicket): string | undefined {
  if (ticket.status !== 'new' && ticket.status !== 'open') return undefined
  const first = ticket.first_response_at ? null : ticket.first_response_due
  return [first, ticket.resolution_due].filter((due) => due !== null).sort()[0]
}
