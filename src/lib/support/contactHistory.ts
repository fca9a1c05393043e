export interface HistoryTicket {
  id: string
  ticket_number: number
  subject: string
  priority: string
  created_at: string
  resolved_at: string | null
  satisfaction_rating: number | null
}

interface HistoryMessage {
  id: string
  ticket_id: string
  body: string
  created_at: string
}

type About = Pick<HistoryTicket, 'ticket_number'> & { ticketId: string }

export type TimelineEvent = { id: string; date: string } & (
  | { type: 'ticket_created'; data: About & { subject: string; priority: string } }
  | { type: 'resolved'; data: About & { subject: string } }
  | { type: 'rated'; data: About & { rating: number } }
  | { type: 'message'; data: About & { body: string; ticket_subject: string } }
)

/** What one customer asked, said and thought of it, the newest first. */
export function contactHistory(
  tickets: readonly HistoryTicket[],
  messages: readonly HistoryMessage[],
): TimelineEvent[] {
  const byId = new Map(tickets.map((ticket) => [ticket.id, ticket]))
  const events: TimelineEvent[] = []
  for (const ticket of tickets) {
    const { id, subject, priority, created_at, resolved_at, satisfaction_rating: rating } = ticket
    const about = { ticket_number: ticket.ticket_number, ticketId: id }
    events.push({
      id: `created-${id}`,
      type: 'ticket_created',
      date: created_at,
      data: { ...about, subject, priority },
    })
    if (resolved_at) {
      const data = { ...about, subject }
      events.push({ id: `resolved-${id}`, type: 'resolved', date: resolved_at, data })
    }
    if (rating !== null) {
      const data = { ...about, rating }
      events.push({ id: `rated-${id}`, type: 'rated', date: resolved_at ?? created_at, data })
    }
  }
  for (const { id, ticket_id, body, created_at } of messages) {
    const ticket = byId.get(ticket_id)
    if (!ticket) continue
    events.push({
      id: `msg-${id}`,
      type: 'message',
      date: created_at,
      data: {
        body,
        ticket_number: ticket.ticket_number,
        ticket_subject: ticket.subject,
        ticketId: ticket_id,
      },
    })
  }
  return events.sort((a, b) => Date.parse(b.date) - Date.parse(a.date))
}
