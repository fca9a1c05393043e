/*
 * Shows the tickets as a kanban board and turns a drag between columns into a change of status.
 * The tickets from useTickets are narrowed by the search text, sorted, then grouped by status, and
 * each column takes its cards from that map. A drop goes out through updateTickets; this component
 * keeps no positions of its own, so the columns follow from the status the tickets come back with.
 * One clock is read at the top and handed to the cards, so their ages are measured from the same
 * moment.
 */
import { useCallback, useMemo, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { PageHeader } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { shadeOf } from '#core/ui/shades.ts'
import { Board, type BoardColumn } from '#core/views/Board.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import { timeAgo } from '#lib/relativeTime.ts'
import { statusWords } from '#lib/support/ticket.ts'
import { sortTickets } from '#lib/support/ticketList.ts'
import { statusColors } from '../parts/looks.ts'
import { TicketPriorityBadge } from '../parts/TicketBadges.tsx'
import { useNow } from '../parts/useNow.ts'
import { useHelpdesk } from '../records/desk.ts'
import { type Ticket, useTickets } from '../records/tickets.ts'

/**
 * The columns, in the order they are handed to Board. A ticket whose status is not in this list is
 * still grouped below but has no column, so it does not appear on the board.
 */
const columns = ['new', 'open', 'pending', 'on_hold', 'resolved'] as const
/**
 * Defined outside the component, like cardName, so Board gets the same functions on every render.
 */
const cardId = ({ id }: Ticket) => id
const cardName = ({ subject }: Ticket) => subject

/** Those whose subject or number hold what was typed. */
export const filterBoard = <T extends Pick<Ticket, 'subject' | 'ticket_number'>>(
  tickets: readonly T[],
  filter: string,
): readonly T[] => {
  // Blank text gives back the list as it came. Typing 12 keeps ticket 12, but also 112 and 1205,
  // and whatever has 12 in its subject.
  const text = filter.trim().toLowerCase()
  return text
    ? tickets.filter(
        ({ subject, ticket_number }) =>
          subject.toLowerCase().includes(text) || String(ticket_number).includes(text),
      )
    : tickets
}

/** The tickets by status. A card that is dragged into another column has its status from there. */
export default function TicketBoard() {
  const { canEdit } = useHelpdesk()
  const { tickets, query, updateTickets } = useTickets()
  const { open } = useFrame()
  const [filter, setFilter] = useState('')
  const now = useNow()
  // Map.groupBy keeps the order of its input, so sorting once before grouping leaves each column
  // sorted. The clock is not among the dependencies, so a tick does not sort and group everything
  // again.
  const held = useMemo(
    () => Map.groupBy(sortTickets(filterBoard(tickets, filter), 'first'), ({ status }) => status),
    [tickets, filter],
  )
  // A new function for each new now, so the ages on the cards move on; between ticks it stays the
  // same one.
  const renderCard = useCallback((ticket: Ticket) => <BoardCard ticket={ticket} now={now} />, [now])
  return (
    <div className="flex h-full min-h-0 flex-col gap-3 px-6 pt-4 pb-3">
      <PageHeader
        title="Kanban Board"
        description="Drag tickets between columns to update their status."
        actions={<SearchField label="Filter tickets..." value={filter} onValueChange={setFilter} />}
      />
      <QueryView query={query} failure="The tickets could not be loaded.">
        {() => (
          <Board
            label="Tickets by status"
            emptyText="No tickets"
            columns={columns.map(
              (status): BoardColumn<Ticket> => ({
                id: status,
                name: statusWords(status),
                isFixed: true,
                isOrdered: false,
                cards: held.get(status) ?? [],
              }),
            )}
            cardId={cardId}
            cardName={cardName}
            renderCard={renderCard}
            renderName={({ id, name }) => (
              <span className="flex items-center gap-2">
                <span
                  aria-hidden
                  className="size-2 rounded-full"
                  style={{ background: shadeOf(statusColors[id] ?? 'gray') }}
                />
                {name}
              </span>
            )}
            onOpen={({ id }) => open(`tickets/${id}`)}
            onMoveCard={
              canEdit
                ? ({ id, status }, column) => {
                    // A column's id is the status itself, so it can be written as it comes.
                    // Dropping a card back where it was writes nothing.
                    if (status !== column) updateTickets([id], { status: column })
                  }
                : undefined
            }
            className="max-h-none min-h-0 flex-1"
          />
        )}
      </QueryView>
    </div>
  )
}

function BoardCard({ ticket, now }: { ticket: Ticket; now: number }) {
  // Only the first tag is spelled out: with three tags the badge shows the first and +2, and
  // without tags there is no badge.
  const { ticket_number, subject, priority, created_at, tags } = ticket
  return (
    <div className="flex flex-col gap-1 px-2.5 py-2">
      <div className="flex items-center justify-between gap-2">
        <span className="text-muted-foreground text-xs tabular-nums">#{ticket_number}</span>
        <TicketPriorityBadge priority={priority} />
      </div>
      <CardTitle dir="auto" className="wrap-anywhere line-clamp-2 font-medium">
        {subject}
      </CardTitle>
      <div className="flex items-center gap-1.5 text-muted-foreground text-xs">
        <span className="min-w-0 flex-1 truncate">{timeAgo(created_at, new Date(now))}</span>
        {tags[0] && (
          <Badge tone="outline" className="max-w-32">
            <span className="truncate">{tags[0]}</span>
            {tags.length > 1 && ` +${tags.length - 1}`}
          </Badge>
        )}
      </div>
    </div>
  )
}
