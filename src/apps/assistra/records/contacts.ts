/*
 * Reads and writes the customers of a workspace, and gathers what one of them asked before.
 * Searching is left to the database, so a search also reaches customers beyond the cut of the
 * list. Both the list and the single customer are cached under keys that begin alike, while the
 * history has its own.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { containingInGroup } from '#lib/searchPattern.ts'
import { contactHistory, type TimelineEvent } from '#lib/support/contactHistory.ts'
import { useHelpdesk } from './desk.ts'

export type Contact = Row<'assistra_contacts'>

export const contactRecords = defineRecords({
  table: 'assistra_contacts',
  key: 'assistra-contacts',
  scope: 'workspace_id',
  order: [['name', 'asc']],
  messages: { added: 'Contact created', removed: 'Contact deleted' },
  alsoChanges: ['assistra_tickets'],
})

/**
 * Both the limit of the read and the measure for `isCut`, so the two must stay the same number.
 */
const most = 200

/** Customers by name, the first two hundred that fit: a helpdesk may know more than a page can hold. */
const contactsOf = (workspaceId: string | undefined, search: string) =>
  tableQuery<Contact[]>({
    key: ['assistra-contacts', workspaceId ?? null, search],
    tables: ['assistra_contacts'],
    enabled: Boolean(workspaceId),
    read: async (signal) => {
      let rows = supabase
        .from('assistra_contacts')
        .select()
        .eq('workspace_id', workspaceId ?? '')
      const pattern = containingInGroup(search)
      // An empty search takes everybody. Otherwise a match in one of the four columns is enough,
      // in capitals or not.
      if (search) {
        const columns = ['name', 'email', 'company', 'phone']
        rows = rows.or(columns.map((column) => `${column}.ilike.${pattern}`).join())
      }
      // The id settles the order among equal names, so the same customers make the cut at each
      // read. The signal drops a request that is no longer wanted.
      return dataOf(await rows.order('name').order('id').limit(most).abortSignal(signal)) ?? []
    },
  })

/**
 * Trimming lets 'zoe' and 'zoe ' share a cache entry. While a new search loads, the former rows
 * stay, so `isLoading` doesn't turn true again for it.
 */
export function useHelpdeskContacts(search = '') {
  const { workspaceId } = useHelpdesk()
  const query = useQuery({
    ...contactsOf(workspaceId, search.trim()),
    placeholderData: keepPreviousData,
  })
  // `isCut` is also true when exactly 200 customers fit, as the read can't tell whether more
  // follow.
  return {
    contacts: query.data ?? [],
    isLoading: query.isLoading,
    query,
    isCut: query.data?.length === most,
    createContact: contactRecords.add,
    updateContact: contactRecords.update,
    deleteContact: contactRecords.remove,
  }
}

/**
 * The word 'one' stands where the list has its workspace id, which keeps the entries apart. A
 * customer who isn't found gives null, not an error.
 */
export const contactOf = (id: string | null) =>
  tableQuery<Contact | null>({
    key: ['assistra-contacts', 'one', id],
    tables: ['assistra_contacts'],
    enabled: id !== null,
    read: async () =>
      dataOf(
        await supabase
          .from('assistra_contacts')
          .select()
          .eq('id', id ?? '')
          .maybeSingle(),
      ),
  })

type KnownTicket = Pick<
  Row<'assistra_tickets'>,
  | 'id'
  | 'ticket_number'
  | 'subject'
  | 'status'
  | 'priority'
  | 'channel'
  | 'created_at'
  | 'resolved_at'
  | 'satisfaction_rating'
>

export interface ContactHistory {
  tickets: KnownTicket[]
  events: TimelineEvent[]
}

/** What a customer asked before. What can't be read says so, and never looks like nothing. */
export const loadContactHistory = (contactId: string | null) =>
  tableQuery<ContactHistory>({
    key: ['assistra-history', contactId],
    tables: ['assistra_tickets', 'assistra_messages'],
    enabled: contactId !== null,
    // Two reads in turn, as the second needs the ids from the first.
    read: async (signal) => {
      const tickets: KnownTicket[] =
        dataOf(
          await supabase
            .from('assistra_tickets')
            .select(
              'id, ticket_number, subject, status, priority, channel, created_at, resolved_at, satisfaction_rating',
            )
            .eq('contact_id', contactId ?? '')
            .order('created_at', { ascending: false })
            .limit(500)
            .abortSignal(signal),
        ) ?? []
      // Messages are sought in the twenty newest tickets only, and the thirty newest are taken
      // over all of these, not for each.
      const latest = tickets.slice(0, 20).map(({ id }) => id)
      // Without tickets there is nothing to ask for, so the second request is left out.
      const messages = latest.length
        ? dataOf(
            await supabase
              .from('assistra_messages')
              .select('id, ticket_id, body, created_at')
              .in('ticket_id', latest)
              .eq('sender_type', 'customer')
              .eq('is_internal', false)
              .order('created_at', { ascending: false })
              .limit(30)
              .abortSignal(signal),
          )
        : []
      return { tickets, events: contactHistory(tickets, messages ?? []) }
    },
  })
