/*
 * Reads and writes what hangs on a single ticket: who has it open, who watches it, time spent,
 * links and custom fields. The hooks take the ticket's id and get workspace and person from
 * `useHelpdesk`; the queries built here stay disabled while the id is empty. Writes name the
 * tables they change, by the same names that the queries list in `tables`.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { type NewRow, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { refreshTables, tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { sum } from '#lib/number.ts'
import { useHelpdesk } from './desk.ts'

// ---------------------------------------------------------------- who is here

/** Someone counts as here for so long after their last sign. */
const presentFor = 120_000

const presentAt = (ticketId: string) =>
  tableQuery<Row<'assistra_agent_presence'>[]>({
    key: ['assistra-presence', ticketId],
    tables: ['assistra_agent_presence'],
    enabled: ticketId !== '',
    // The limit is worked out at each read, not once: a read at 12:10:00 takes signs since
    // 12:08:00. It isn't part of the key, or each read would have a cache entry of its own.
    read: async () =>
      dataOf(
        await supabase
          .from('assistra_agent_presence')
          .select()
          .eq('ticket_id', ticketId)
          .gte('last_seen_at', new Date(Date.now() - presentFor).toISOString()),
      ) ?? [],
  })

/** Who else has the ticket open, so that two don't answer at once. */
export function useAgentPresence(ticketId: string) {
  const { workspaceId, userId } = useHelpdesk()
  // Somebody whose browser just vanishes changes no row, so only reading again lets them drop out
  // of the list.
  const { data: viewers = [] } = useQuery({ ...presentAt(ticketId), refetchInterval: 15_000 })
  useLiveRows(['assistra_agent_presence'], 'ticket_id', ticketId || undefined)
  // Gives a sign at once and then each half minute while the ticket is open. Against the two
  // minutes of `presentFor`, a few signs may fail before somebody seems gone. The cleanup also
  // runs when the ticket changes, so a person leaves the old one before appearing at the next.
  useEffect(() => {
    if (!ticketId || !workspaceId || !userId) return
    const rows = () => supabase.from('assistra_agent_presence')
    const tell = async () => {
      const own = { ticket_id: ticketId, user_id: userId, workspace_id: workspaceId }
      // One row for each ticket and person: a later sign moves its time forward instead of adding
      // a row, and two tabs of one person share it.
      const { error } = await rows().upsert(
        { ...own, last_seen_at: new Date().toISOString() },
        { onConflict: 'ticket_id,user_id' },
      )
      // Only logged, since the next sign follows by itself and the ticket can be used without it.
      if (error) console.error('Presence heartbeat failed:', error)
    }
    void tell()
    const timer = setInterval(tell, 30_000)
    return () => {
      clearInterval(timer)
      // The client sends a request only when it is awaited or `then` is called, so without the
      // `then` nothing would be deleted. The refresh has to wait for the deletion, or it could
      // read the old row again.
      void rows()
        .delete()
        .match({ ticket_id: ticketId, user_id: userId })
        .then(() => refreshTables(['assistra_agent_presence']))
    }
  }, [ticketId, workspaceId, userId])
  // `viewers` and `totalViewers` include this person once their own sign has been read;
  // `otherViewers` doesn't.
  return {
    viewers,
    otherViewers: viewers.filter(({ user_id }) => user_id !== userId),
    totalViewers: viewers.length,
  }
}

// ---------------------------------------------------------------- who watches

const watcherRecords = defineRecords({
  table: 'assistra_ticket_watchers',
  key: 'assistra-watchers',
  scope: 'ticket_id',
  order: [['created_at', 'asc']],
})

/** Whose right and place everything around a ticket needs. */
function known(ticketId: string, workspaceId: string | undefined, userId: string) {
  // The person's id is demanded too, though it isn't in the result: who needs it in a row adds it,
  // as `toggleWatch` does.
  if (!ticketId || !workspaceId || !userId) throw new Error('Missing context')
  return { ticket_id: ticketId, workspace_id: workspaceId }
}

export function useTicketWatchers(ticketId: string) {
  const { workspaceId, userId } = useHelpdesk()
  const { rows: watchers, isLoading } = watcherRecords.useList(ticketId)
  const isWatching = watchers.some(({ user_id }) => user_id === userId)
  // The direction comes from the watchers as last rendered: a press deletes the person's own row
  // if it is among them, and inserts one otherwise.
  const toggleWatch = () =>
    write({
      run: async () => {
        const about = known(ticketId, workspaceId, userId)
        const rows = supabase.from('assistra_ticket_watchers')
        const own = { ticket_id: ticketId, user_id: userId }
        dataOf(
          await (isWatching
            ? rows.delete().match(own)
            : rows.insert({ ...about, user_id: userId })),
        )
      },
      changes: ['assistra_ticket_watchers'],
    })
  return { watchers, isLoading, isWatching, toggleWatch }
}

// ---------------------------------------------------------------- time spent

const timeRecords = defineRecords({
  table: 'assistra_time_entries',
  key: 'assistra-time-entries',
  scope: 'ticket_id',
  order: [['created_at', 'desc']],
})

export function useTicketTimeEntries(ticketId: string) {
  const { workspaceId, userId } = useHelpdesk()
  const { rows: entries, isLoading } = timeRecords.useList(ticketId)
  // Serves both totals: with 600 billable seconds and 300 others, `totalSeconds` is 900 and
  // `billableSeconds` 600.
  const secondsOf = (of: typeof entries) => sum(of.map(({ duration_seconds }) => duration_seconds))
  return {
    entries,
    isLoading,
    logTime: (
      entry: Pick<
        NewRow<'assistra_time_entries'>,
        'duration_seconds' | 'is_billable' | 'description'
      >,
    ) => timeRecords.add({ ...known(ticketId, workspaceId, userId), ...entry }),
    deleteEntry: timeRecords.remove,
    totalSeconds: secondsOf(entries),
    billableSeconds: secondsOf(entries.filter(({ is_billable }) => is_billable)),
  }
}

// ---------------------------------------------------------------- links

type LinkedTicket = Pick<Row<'assistra_tickets'>, 'id' | 'ticket_number' | 'subject' | 'status'>
/**
 * A link with the ticket at its far end, whichever end that is; null if the database returns none
 * for it.
 */
export type TicketLink = Row<'assistra_ticket_links'> & { other: LinkedTicket | null }

/**
 * Lists the tickets' table as well, since the subject and status of the far ticket are shown with
 * each link.
 */
const linksOf = (ticketId: string) =>
  tableQuery<TicketLink[]>({
    key: ['assistra-ticket-links', ticketId],
    tables: ['assistra_ticket_links', 'assistra_tickets'],
    enabled: ticketId !== '',
    read: async () => {
      // Reads the links in which this ticket stands on the `own` side, with the ticket on the far
      // side embedded. For 'source' it filters by `source_ticket_id` and embeds through the key of
      // the target. The key must be named, since links refer to tickets in two ways and the
      // database API can't choose between them.
      const side = async (own: 'source' | 'target') => {
        const far = own === 'source' ? 'target' : 'source'
        const { data, error } = await supabase
          .from('assistra_ticket_links')
          .select(
            `*, other:assistra_tickets!assistra_ticket_links_${far}_ticket_id_workspace_id_fkey (id, ticket_number, subject, status)`,
          )
          .eq(`${own}_ticket_id`, ticketId)
        return dataOf({ data: data as TicketLink[] | null, error }) ?? []
      }
      // A link is stored once, with a direction, so both sides are asked. Those that start here
      // come first, then those that lead here, whichever request is answered first.
      return (await Promise.all([side('source'), side('target')])).flat()
    },
  })

export function useTicketLinks(ticketId: string) {
  const { workspaceId, userId } = useHelpdesk()
  const { data: links = [], isLoading } = useQuery(linksOf(ticketId))
  return {
    links,
    isLoading,
    // This ticket becomes the source; seen from the other ticket, the same row is found by its
    // target.
    addLink: ({ targetTicketId, linkType }: { targetTicketId: string; linkType: string }) =>
      write({
        run: async () => {
          const { workspace_id } = known(ticketId, workspaceId, userId)
          const row = {
            workspace_id,
            source_ticket_id: ticketId,
            target_ticket_id: targetTicketId,
            link_type: linkType,
          }
          dataOf(await supabase.from('assistra_ticket_links').insert(row))
        },
        changes: ['assistra_ticket_links'],
      }),
    // The link's own id is enough, so it can be removed from either end.
    removeLink: (id: string) =>
      write({
        run: async () =>
          void dataOf(await supabase.from('assistra_ticket_links').delete().eq('id', id)),
        changes: ['assistra_ticket_links'],
      }),
  }
}

// ---------------------------------------------------------------- fields of the workspace's own

export type CustomField = Row<'assistra_custom_fields'>

/**
 * A field's values hang on it by its id, hence the second table in `alsoChanges`.
 */
export const customFields = defineRecords({
  table: 'assistra_custom_fields',
  key: 'assistra-custom-fields',
  scope: 'workspace_id',
  order: [['position', 'asc']],
  alsoChanges: ['assistra_custom_field_values'],
})

const valuesOf = (ticketId: string) =>
  tableQuery<Row<'assistra_custom_field_values'>[]>({
    key: ['assistra-custom-field-values', ticketId],
    tables: ['assistra_custom_field_values'],
    enabled: ticketId !== '',
    read: async () =>
      dataOf(
        await supabase.from('assistra_custom_field_values').select().eq('ticket_id', ticketId),
      ) ?? [],
  })

/**
 * Joins two reads: the fields belong to the workspace and the values to the ticket. With an empty
 * ticket id the fields can still be listed, added and deleted, but no value can be set.
 */
export function useTicketCustomFields(ticketId: string) {
  const { workspaceId = '' } = useHelpdesk()
  const { rows: fields, query } = customFields.useList(workspaceId)
  const { data: values = [] } = useQuery(valuesOf(ticketId))
  // In `valueMap` a field that was never filled in is missing, while one that was cleared is there
  // with null.
  return {
    fields,
    query,
    values,
    valueMap: Object.fromEntries(values.map(({ field_id, value }) => [field_id, value])),
    createField: (
      field: Pick<NewRow<'assistra_custom_fields'>, 'name' | 'field_type' | 'options'>,
    ) => {
      // Puts a new field last: positions 0, 1 and 4 give 5. The -1 makes the first field 0, where
      // the maximum of nothing would be minus infinity.
      const position = Math.max(-1, ...fields.map((each) => each.position)) + 1
      return customFields.add({ workspace_id: workspaceId, position, ...field })
    },
    deleteField: customFields.remove,
    // A ticket has one value for each field, so setting it again overwrites the row. Null empties
    // the value and keeps the row.
    setValue: ({ field_id, value }: { field_id: string; value: string | null }) =>
      write({
        run: async () => {
          if (!ticketId) throw new Error('No ticket')
          const row = { workspace_id: workspaceId, ticket_id: ticketId, field_id, value }
          dataOf(
            await supabase
              .from('assistra_custom_field_values')
              .upsert(row, { onConflict: 'ticket_id,field_id' }),
          )
        },
        changes: ['assistra_custom_field_values'],
      }),
  }
}
