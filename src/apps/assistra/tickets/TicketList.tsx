/*
 * Shows the tickets as a virtual list that can be filtered, searched, walked by keyboard and
 * changed in bulk. Rows come from one of two sources: closed tickets are fetched page by page, all
 * else is filtered and sorted from the loaded tickets, with finds from a search on the server
 * added below. The order of rows also gives ids, on which the keyboard, range selection and
 * virtualizer rely. The active row, the selected rows and the open ticket are three separate
 * things. A change of filters or sort starts again at the top with nothing selected.
 */
import { useQuery } from '@tanstack/react-query'
import { useVirtualizer } from '@tanstack/react-virtual'
import { Archive, CheckCheck, Inbox, SearchX, UserCheck } from 'lucide-react'
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SelectionBar } from '#core/ui/SelectionBar.tsx'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { useSettled } from '#core/ui/useSettled.ts'
import { countFilters, filterTickets, isMeant, sortTickets } from '#lib/support/ticketList.ts'
import { useNow } from '../parts/useNow.ts'
import { useHelpdeskAgents } from '../records/agents.ts'
import { useHelpdesk, useTicketListState } from '../records/desk.ts'
import { closedTickets, foundTickets, type Ticket, useTickets } from '../records/tickets.ts'
import { exportTickets } from './exportTickets.ts'
import { ListFilters } from './ListFilters.tsx'
import { TicketRow } from './TicketRow.tsx'

interface TicketListProps {
  openId: string
  onOpen: (id: string) => void
}

/**
 * The excerpt comes only with rows that the search query added; tickets matched from the loaded
 * list have none.
 */
interface Listed {
  ticket: Ticket
  excerpt?: string | null
}

/** The tickets that fit the filters, in order; with a search also closed ones, by what was written in them. */
export function TicketList({ openId, onOpen }: TicketListProps) {
  const { workspaceId = '', userId, canEdit } = useHelpdesk()
  const { filters, sort, startTicket } = useTicketListState()
  const { tickets, query, updateTickets } = useTickets()
  const { agentOf, answeringIds } = useHelpdeskAgents()
  const now = useNow()
  // How many pages of closed tickets are wanted in all. "Show more" raises it by one, other
  // filters set it back to 1.
  const [pages, setPages] = useState(1)

  // With a search text the closed filter doesn't use the paged query; then the rows come from the
  // loaded tickets and the search, like any other search.
  const isClosed = filters.status === 'closed' && !filters.searchQuery.trim()
  // The filters go along with the request, since only some pages are here to filter. "mine"
  // becomes the user's id, "nobody" the list of answering agents, and any other value undefined.
  // Priority and tag are left out when they are "all".
  const closed = useQuery({
    ...closedTickets(workspaceId, pages, {
      assignee: { mine: userId, nobody: [...answeringIds] }[filters.whose as string],
      ...(filters.priority !== 'all' && { priority: filters.priority }),
      ...(filters.tag !== 'all' && { tag: filters.tag }),
    }),
    enabled: isClosed && workspaceId !== '',
    // Keeps the former rows on screen while the next request runs. Otherwise the list would empty
    // and lose its place at each "Show more".
    placeholderData: (before) => before,
  })
  // The server is asked with the settled text, while the loaded tickets below are filtered by the
  // text as it stands.
  const searched = useSettled(filters.searchQuery.trim())
  const found = useQuery(foundTickets(workspaceId, searched))

  const rows = useMemo((): Listed[] => {
    if (isClosed) return (closed.data?.tickets ?? []).map((ticket) => ({ ticket }))
    const reader = { userId, agents: answeringIds, now }
    const here = sortTickets(filterTickets(tickets, filters, reader), sort)
    // A ticket may be both loaded and found by the search. Loaded 1 and 2 with finds 2 and 5 give
    // the rows 1, 2, 5; a second 2 would break keys and selection, which go by id.
    const own = new Set(here.map(({ id }) => id))
    // One letter searches only the loaded tickets; from two on the server's finds are added. They
    // are not sorted in but follow after the others.
    const more = filters.searchQuery.trim().length > 1 ? (found.data ?? []) : []
    return [
      ...here.map((ticket) => ({ ticket })),
      // What was said long ago counts whatever became of the ticket.
      ...more.filter(({ ticket }) => !own.has(ticket.id) && isMeant(ticket, filters, reader)),
    ]
  }, [isClosed, closed.data, tickets, filters, sort, userId, answeringIds, now, found.data])
  const ids = useMemo(() => rows.map(({ ticket }) => ticket.id), [rows])

  const selection = useRowSelection()
  // Only selected tickets that are still among the rows count. One that has left the list is
  // neither shown in the bar's number nor touched by a command.
  const selected = rows.filter(({ ticket }) => selection.selected.has(ticket.id))
  const [active, setActive] = useState<string>()
  const scroller = useRef<HTMLDivElement>(null)
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // Keyed by ticket and not by position, so a measured height stays with its ticket when the
    // order changes.
    getItemKey: (index) => ids[index]!,
    // A guess in pixels until a row is on screen; then measureElement puts its real height in
    // place, as rows with an excerpt may be taller.
    estimateSize: () => 78,
    overscan: 6,
  })

  const select = (id: string, isRange: boolean) => selection.toggle(id, ids, isRange)
  // Renewed at each render, so that the unchanging functions below reach the present ids,
  // selection and onOpen instead of those of the first render.
  const latest = useRef({ select, onOpen })
  latest.current = { select, onOpen }
  // The same two functions for the life of the list, so the rows don't get new props with each
  // render. They must go through latest; anything else from the render that they used would grow
  // stale.
  const stable = useMemo(
    () => ({
      open: (id: string) => {
        setActive(id)
        latest.current.onOpen(id)
      },
      select: (id: string, isRange: boolean) => latest.current.select(id, isRange),
    }),
    [],
  )

  const followKeys = (event: KeyboardEvent) => {
    // With no active row, or one that has left the list, at is -1: down leads to the first row,
    // and so does up, since the result is held at 0. Among five rows, down from the last stays at
    // 4.
    const at = active ? ids.indexOf(active) : -1
    const step = { ArrowDown: 1, j: 1, ArrowUp: -1, k: -1 }[event.key]
    // Combinations with these keys belong to the browser or to shortcuts elsewhere. Shift is not
    // among them, as it selects while walking.
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (step) {
      const next = Math.min(Math.max(at + step, 0), ids.length - 1)
      setActive(ids[next])
      // Toggles the row that was arrived at, not the one that was left.
      if (event.shiftKey && canEdit && ids[next]) selection.toggle(ids[next], ids)
      // The next row may not be drawn at all in a virtual list, so it is brought into view by its
      // index.
      virtualizer.scrollToIndex(next)
    } else if (event.key === 'Enter' && active) {
      onOpen(active)
    } else if ((event.key === ' ' || event.key === 'x') && active && canEdit) {
      selection.toggle(active, ids)
    } else if (event.key === 'Escape' && selection.selected.size > 0) {
      selection.clear()
    } else {
      // Leaves before preventDefault, so keys that mean nothing here keep their usual effect.
      return
    }
    event.preventDefault()
  }

  // Other filters show another list, from its top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the filters are what it follows.
  useEffect(() => {
    // Clearing the selection matters most: the commands would otherwise be ready to act on tickets
    // chosen under other filters.
    scroller.current?.scrollTo(0, 0)
    setPages(1)
    selection.clear()
  }, [filters, sort])

  const chosen = selected.map(({ ticket }) => ticket)
  // Applies one change to all chosen tickets and clears the selection at once, without waiting for
  // the result. The ids were already collected from this render, so clearing doesn't take them
  // away.
  const change = (values: Parameters<typeof updateTickets>[1]) => {
    updateTickets(
      chosen.map(({ id }) => id),
      values,
    )
    selection.clear()
  }
  const commands: Command[] = [
    {
      id: 'tickets.take',
      label: 'Take',
      icon: UserCheck,
      run: () => change({ assignee_id: userId }),
    },
    {
      id: 'tickets.resolve',
      label: 'Resolve',
      icon: CheckCheck,
      run: () => change({ status: 'resolved' }),
    },
    {
      id: 'tickets.close',
      label: 'Close',
      icon: Archive,
      run: () => change({ status: 'closed' }),
    },
  ]

  const isFiltered = countFilters(filters) > 0 || filters.whose !== 'everyone'
  // Tells an empty result from an empty desk. Closed tickets are fetched apart, so with that
  // filter the loaded list may be empty although tickets exist; it therefore counts as a result.
  // With no tickets loaded and only "mine" set, the text for a new desk appears.
  const empty =
    isFiltered && (tickets.length > 0 || filters.status === 'closed') ? (
      <EmptyState
        icon={filters.searchQuery ? SearchX : Inbox}
        title={filters.searchQuery ? 'No tickets found' : 'Nothing to do here'}
        description={
          filters.whose === 'mine' ? 'You have answered everybody who is yours.' : undefined
        }
      />
    ) : (
      <EmptyState
        icon={Inbox}
        title="No tickets yet"
        description="What customers write to your support address will be here."
        actionLabel={canEdit ? 'New ticket' : undefined}
        onAction={startTicket}
      />
    )
  // Loading and failure follow the query that feeds the rows. Below, its data is replaced by rows
  // only once it has arrived; before that rows is an empty list, which would read as "no tickets"
  // instead of loading.
  const state = isClosed ? closed : query

  return (
    <>
      <ListFilters
        tickets={tickets}
        onExport={(format) =>
          exportTickets(
            chosen.length > 0 ? chosen : rows.map(({ ticket }) => ticket),
            format,
            agentOf,
          )
        }
      />
      <QueryView
        query={{ ...state, data: state.data && rows }}
        failure="The tickets could not be loaded."
        empty={empty}
      >
        {() => (
          <div
            ref={scroller}
            role="listbox"
            aria-label="Tickets"
            aria-multiselectable={canEdit}
            aria-activedescendant={active && `ticket-${active}`}
            tabIndex={0}
            onKeyDown={followKeys}
            onFocus={() => setActive((held) => (held && ids.includes(held) ? held : ids[0]))}
            className="group/list min-h-0 flex-1 overflow-y-auto outline-none"
          >
            <div style={{ height: virtualizer.getTotalSize() }} className="relative">
              {virtualizer.getVirtualItems().map(({ index, key, start }) => {
                // The index is in range because the virtualizer counts these same rows.
                const { ticket, excerpt } = rows[index]!
                const isSelected = selection.selected.has(ticket.id)
                return (
                  // biome-ignore lint/a11y/useFocusableInteractive: the list keeps the focus.
                  <div
                    key={key}
                    id={`ticket-${ticket.id}`}
                    role="option"
                    aria-selected={isSelected}
                    aria-current={ticket.id === openId || undefined}
                    ref={virtualizer.measureElement}
                    data-index={index}
                    style={{ transform: `translateY(${start}px)` }}
                    className="absolute inset-x-0 top-0"
                  >
                    <TicketRow
                      ticket={ticket}
                      excerpt={excerpt}
                      isOpen={ticket.id === openId}
                      isSelected={isSelected}
                      isFocused={ticket.id === active}
                      assignee={agentOf(ticket.assignee_id)}
                      now={now}
                      onOpen={stable.open}
                      onSelect={canEdit ? stable.select : undefined}
                    />
                  </div>
                )
              })}
            </div>
            {isClosed && closed.data?.hasMore && (
              <Button
                variant="ghost"
                className="my-2 w-full"
                busy={closed.isFetching}
                onClick={() => setPages(pages + 1)}
              >
                Show more
              </Button>
            )}
          </div>
        )}
      </QueryView>
      {selected.length > 0 && (
        <SelectionBar count={selected.length} commands={commands} onClear={selection.clear} />
      )}
    </>
  )
}
