/*
 * Compares each new list of tickets with the last one and shows toasts for what others did in
 * between. `newsOf` is the pure comparison; the hook keeps the former list in a ref and lets a new
 * list settle for a second first.
 */
import { useEffect, useRef } from 'react'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Ticket } from '../records/tickets.ts'

interface News {
  tone: 'info' | 'warning'
  title: string
  description: string
  ticketId?: string
}

/** What somebody else did with the tickets since they were last looked at. */
export function newsOf(
  before: ReadonlyMap<string, Ticket>,
  tickets: readonly Ticket[],
  userId: string,
): News[] {
  return tickets.flatMap((ticket): News[] => {
    const { id, ticket_number, subject, status, priority, updated_by } = ticket
    const former = before.get(id)
    // A null `updated_by` becomes '' and so differs from a real user's id: changes that name no
    // person are told too.
    if (former === ticket || (updated_by ?? '') === userId) return []
    if (!former) {
      // One that was open all along comes back when it is opened again.
      if (status !== 'new') return []
      const description = `#${ticket_number} · ${priority} priority`
      return [{ tone: 'info', title: `New ticket: ${subject}`, description, ticketId: id }]
    }
    const news: News[] = []
    if (status !== former.status) {
      const title = `Ticket #${ticket_number} → ${status.replace('_', ' ')}`
      news.push({ tone: 'info', title, description: subject })
    }
    if (priority !== former.priority && (priority === 'urgent' || priority === 'critical')) {
      const description = `${former.priority} → ${priority}`
      news.push({ tone: 'warning', title: `Priority escalated: #${ticket_number}`, description })
    }
    return news
  })
}

/** Tells what others do while somebody works here. Much at once is one line. */
export function useTicketNews(
  tickets: readonly Ticket[] | undefined,
  userId: string,
  openTicket: (id: string) => void,
) {
  // Undefined until the first list has settled. That list only becomes the baseline, so opening
  // the page doesn't announce old tickets.
  const known = useRef<ReadonlyMap<string, Ticket>>(undefined)
  // Holds the latest callback, so that a new function at a render neither restarts the timer below
  // nor leaves an old toast with a stale one.
  const open = useRef(openTicket)
  open.current = openTicket
  useEffect(() => {
    if (!tickets) return
    // A list that changes again within the second cancels this timer before `known` moves on, so
    // the differences add up for the next comparison.
    const timer = setTimeout(() => {
      const before = known.current
      known.current = new Map(tickets.map((ticket) => [ticket.id, ticket]))
      const news = before ? newsOf(before, tickets, userId) : []
      // Changes are counted, not tickets. The fixed id lets a later summary replace the one on
      // show.
      if (news.length > 2) {
        toast.info(`${counted(news.length, 'change')} to tickets`, { id: 'assistra-news' })
        return
      }
      for (const { tone, title, description, ticketId } of news) {
        const action = ticketId && { label: 'View', onClick: () => open.current(ticketId) }
        toast[tone](title, { description, ...(action && { action }) })
      }
    }, 1000)
    return () => clearTimeout(timer)
  }, [tickets, userId])
}
