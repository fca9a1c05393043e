import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { keptTable } from '#core/live/keptTable.ts'
import type { KeptListKind } from '#core/live/listKind.ts'
import { useKeptList } from '#core/live/useKeptList.ts'
import type { ListedTicket } from '#lib/support/ticket.ts'
import { useHelpdesk } from './desk.ts'

export type Ticket = Omit<
  Row<'assistra_tickets'>,
  'description' | 'paused_for' | 'survey_due_at' | 'survey_email'
> &
  ListedTicket

/** What people write in a ticket; the rest is the database's to say. */
export type TicketChange = Partial<
  Pick<
    Ticket,
    'subject' | 'status' | 'priority' | 'tags' | 'contact_id' | 'assignee_id' | 'snoozed_until'
  >
>

const columns =
  'id, workspace_id, ticket_number, subject, status, priority, channel, tags, contact_id, assignee_id, created_by, updated_by, snoozed_until, resolved_at, closed_at, satisfaction_rating, ai_category, ai_sentiment, waiting_since, first_response_at, first_response_due, resolution_due, first_response_missed_at, resolution_missed_at, paused_at, created_at, updated_at, contact:assistra_contacts (name, email)'

const rows = () => supabase.from('assistra_tickets').select(columns)

const kept = keptTable({
  table: 'assistra_tickets',
  scope: 'workspace_id',
  fields: ['subject', 'status', 'priority', 'tags', 'contact_id', 'assignee_id', 'snoozed_until'],
  // Two people who sort tickets at once need no question about it.
  latestWins: ['status', 'priority', 'assignee_id', 'snoozed_until'],
  order: () => 0,
})

/** The tickets that aren't closed: all of them at hand, also without a connection. A closed one leaves the list. */
export const openTickets = {
  ...kept,
  read: (scope: string, ids?: readonly string[]) => {
    const open = () => rows().eq('workspace_id', scope).neq('status', 'closed')
    return ids
      ? inParts<Ticket>([...ids], (part) => open().in('id', part))
      : readAll<Ticket>((from, to) => open().order('id').range(from, to))
  },
} as unknown as KeptListKind<Ticket>

/** The workspace's tickets that aren't closed, and how they are changed. */
export function useTickets() {
  const { workspaceId = '' } = useHelpdesk()
  const list = useKeptList(openTickets, workspaceId)
  return {
    tickets: list.rows,
    query: list.query,
    list,
    updateTickets: (ids: readonly string[], change: TicketChange) => {
      const step = list.change({ changed: new Map(ids.map((id) => [id, change])) })
      // Closed tickets, and those that a search found, are read apart.
      step.stored.then(
        () => refreshTables(['assistra_tickets']),
        () => {},
      )
      return step
    },
  }
}

/** One ticket as the server has it, with what the customer or a colleague told at first; for closed ones too. */
export const ticketOf = (id: string) =>
  tableQuery<(Ticket & Pick<Row<'assistra_tickets'>, 'description'>) | null>({
    key: ['assistra-tickets', 'one', id],
    tables: ['assistra_tickets', 'assistra_contacts'],
    enabled: id !== '',
    read: async (signal) =>
      dataOf(
        await supabase
          .from('assistra_tickets')
          .select(`description, ${columns}`)
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** For a closed ticket, which the list of open ones doesn't hold: it is open again, or given to somebody. */
export const changeTicket = (id: string, change: TicketChange) =>
  write({
    run: async () => {
      const changed = dataOf(
        await supabase.from('assistra_tickets').update(change).eq('id', id).select('id'),
      )
      if (!changed?.length) throw new Error('Your role in this workspace doesn’t allow this.')
    },
    changes: ['assistra_tickets', 'history'],
  })

const pageSize = 50

export interface ClosedFilters {
  /** A person's, or those that are none of these people's. */
  assignee?: string | readonly string[]
  priority?: string
  tag?: string
}

function closedRows(workspaceId: string, { assignee, priority, tag }: ClosedFilters) {
  let closed = rows().eq('workspace_id', workspaceId).eq('status', 'closed')
  if (typeof assignee === 'string') closed = closed.eq('assignee_id', assignee)
  else if (assignee) {
    closed = closed.or(`assignee_id.is.null,assignee_id.not.in.(${assignee.join()})`)
  }
  if (priority) closed = closed.eq('priority', priority)
  return tag ? closed.contains('tags', [tag]) : closed
}

/** The closed tickets, the latest first, so many at a time. */
export const closedTickets = (workspaceId: string, pages: number, filters: ClosedFilters) =>
  tableQuery<{ tickets: Ticket[]; hasMore: boolean }>({
    key: ['assistra-tickets', workspaceId, 'closed', filters, pages],
    tables: ['assistra_tickets'],
    enabled: workspaceId !== '',
    read: async (signal) => {
      const found: Ticket[] = await readAll((from, to) =>
        closedRows(workspaceId, filters)
          .order('updated_at', { ascending: false })
          .order('id')
          .range(from, Math.min(to, pages * pageSize))
          .abortSignal(signal),
      )
      return { tickets: found.slice(0, pages * pageSize), hasMore: found.length > pages * pageSize }
    },
  })

export interface FoundTicket {
  ticket: Ticket
  /** The words around those that were looked for. */
  excerpt: string | null
}

/** Tickets by their texts, closed ones too. The server looks, since no page holds a million messages. */
export const foundTickets = (workspaceId: string, text: string) =>
  tableQuery<FoundTicket[]>({
    key: ['assistra-tickets', workspaceId, 'found', text],
    tables: ['assistra_tickets', 'assistra_messages'],
    enabled: workspaceId !== '' && text.length > 1,
    read: async () => {
      const found = await callDatabase('assistra_find_tickets', {
        p_workspace_id: workspaceId,
        p_text: text,
      })
      const tickets = await inParts<Ticket>(
        found.map(({ ticket_id }) => ticket_id),
        (part) => rows().in('id', part),
      )
      const byId = new Map(tickets.map((ticket) => [ticket.id, ticket]))
      return found.flatMap(({ ticket_id, excerpt }) => {
        const ticket = byId.get(ticket_id)
        return ticket ? [{ ticket, excerpt }] : []
      })
    },
  })

export interface NewTicket {
  subject: string
  description: string
  priority: string
  channel: string
  tags: string[]
  contact?: { id: string } | { name: string; email?: string; phone?: string }
}

/** Opens a ticket; the database gives it its number, and somebody who answers it. */
export const createTicket = (workspaceId: string, ticket: NewTicket) =>
  write({
    run: () =>
      callDatabase('assistra_create_ticket', {
        p_workspace_id: workspaceId,
        p_ticket: ticket as never,
      }),
    changes: ['assistra_tickets', 'assistra_contacts'],
    success: 'Ticket created',
    failure: 'Failed to create ticket',
  })
