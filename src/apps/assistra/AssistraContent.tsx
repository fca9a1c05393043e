import { BellOff, Plus, Ticket as TicketIcon } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { readStored } from '#core/frame/useStoredValue.ts'
import { useUndoKey } from '#core/live/offerUndo.ts'
import { sendKept } from '#core/live/openLists.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { readObject } from '#lib/read.ts'
import { isSnoozed, isSolved } from '#lib/support/ticket.ts'
import {
  readTicketFilters,
  readTicketSort,
  type TicketFilters,
  type TicketSort,
  usualFilters,
} from '#lib/support/ticketList.ts'
import { matchesSearch } from '#lib/text.ts'
import { useNow } from './parts/useNow.ts'
import { useTicketNews } from './parts/useTicketNews.ts'
import { ListContext, useHelpdesk } from './records/desk.ts'
import { openTickets, useTickets } from './records/tickets.ts'
import { NewTicketDialog } from './tickets/NewTicketDialog.tsx'
import { ViewTree } from './tickets/ViewTree.tsx'
import { views } from './views.ts'

const storageKey = 'assistra-list'

/** The list as somebody left it on this device. */
function storedList(): { filters: TicketFilters; sort: TicketSort } {
  const { filters, sort } = readObject(readStored(storageKey))
  if (!filters) return { filters: usualFilters, sort: 'first' }
  return { filters: readTicketFilters(filters), sort: readTicketSort(sort) }
}

/** The helpdesk: its places around the tickets of one workspace. */
export default function AssistraContent() {
  const { workspaceId, userId, canEdit } = useHelpdesk()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const { tickets, query, list } = useTickets()
  const [shown, setShown] = useState(storedList)
  const [isAdding, setAdding] = useState(false)
  const now = useNow()
  const openTicket = (id: string) => void navigate(`/assistra/tickets/${id}`)
  useTicketNews(query.data && tickets, userId, openTicket)
  useEffect(() => sendKept(openTickets as never, userId), [userId])
  useUndoKey()

  const listState = useMemo(
    () => ({
      ...shown,
      show: (filters: TicketFilters, sort = shown.sort) => {
        const next = { filters, sort }
        setShown(next)
        // What was searched for is nothing to begin the next day with.
        const kept = { sort, filters: { ...filters, searchQuery: '' } }
        try {
          localStorage.setItem(storageKey, JSON.stringify(kept))
        } catch {
          // Storage may be full or switched off.
        }
      },
      startTicket: () => setAdding(true),
    }),
    [shown],
  )

  const newTicket: Command = {
    id: 'ticket.add',
    label: 'Create New Ticket',
    group: 'Quick Actions',
    icon: Plus,
    shortcut: 'n',
    available: canEdit,
    run: () => setAdding(true),
  }
  const recent = useMemo(
    () => tickets.toSorted((a, b) => (a.updated_at < b.updated_at ? 1 : -1)).slice(0, 8),
    [tickets],
  )
  useCommands([
    newTicket,
    ...recent.map(({ id, ticket_number, subject }) => ({
      id: `ticket.open.${id}`,
      label: `#${ticket_number} ${subject}`,
      group: 'Recent Tickets',
      icon: TicketIcon,
      run: () => openTicket(id),
    })),
  ])
  useFinder({
    group: 'Tickets',
    find: async (words) =>
      tickets
        .filter(
          (ticket) =>
            // Those stand in the palette already.
            !recent.includes(ticket) &&
            matchesSearch(words.join(' '), [
              `ticket #${ticket.ticket_number}`,
              ticket.subject,
              ticket.contact?.name,
            ]),
        )
        .slice(0, 8)
        .map(({ id, ticket_number, subject, contact }) => ({
          id,
          label: `#${ticket_number} ${subject}`,
          detail: contact?.name,
          run: () => openTicket(id),
        })),
  })

  const notices = useNotices(recordNotices, (place) => void navigate(`/assistra/${place}`), {
    app: 'assistra',
    workspace_id: workspaceId,
  })
  useCommands([
    {
      id: 'notices.clear',
      label: 'Clear all notifications',
      icon: BellOff,
      available: Boolean(notices.notices.data?.length),
      run: notices.onDismissAll,
    },
  ])
  const mine = tickets.filter(
    (ticket) =>
      ticket.assignee_id === userId &&
      ticket.waiting_since &&
      !isSolved(ticket) &&
      !isSnoozed(ticket, now),
  )
  const isLate = mine.some(
    ({ first_response_missed_at, resolution_missed_at }) =>
      first_response_missed_at || resolution_missed_at,
  )

  return (
    <ListContext value={listState}>
      <AppFrame
        app="assistra"
        groups={views}
        badges={{ tickets: { count: mine.length, urgent: isLate } }}
        tree={<ViewTree />}
        notices={notices}
        buttons={
          <>
            <SyncChip lists={[{ field: 'ticket', list }]} />
            {canEdit && (
              <CommandButton
                command={newTicket}
                // Other views have a main button of their own.
                variant={pathname === '/assistra/tickets' ? 'default' : 'outline'}
                size="sm"
                iconOnPhone
              />
            )}
          </>
        }
      />
      {isAdding && <NewTicketDialog onCreated={openTicket} onClose={() => setAdding(false)} />}
    </ListContext>
  )
}
