import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { changeTicket, type TicketChange, ticketOf, useTickets } from '../records/tickets.ts'

/** One ticket, as it stands here and now, and how it is changed. Closed ones come from the server alone. */
export function useTicket(id: string) {
  const { tickets, updateTickets } = useTickets()
  const query = useQuery(ticketOf(id))
  const listed = tickets.find((ticket) => ticket.id === id)
  const isListed = listed !== undefined
  const { refetch } = query
  // One that was closed just now has left the list, which told of its changes.
  useEffect(() => {
    if (!isListed) void refetch()
  }, [isListed, refetch])
  return {
    ticket: listed ?? query.data ?? undefined,
    /** What was told at first. */
    description: query.data?.description ?? '',
    query,
    update: (change: TicketChange) =>
      listed ? updateTickets([id], change).stored : changeTicket(id, change),
  }
}
