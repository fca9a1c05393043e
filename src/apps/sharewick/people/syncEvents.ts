import { useQuery } from '@tanstack/react-query'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { KnownPerson } from '#lib/grants/leaving.ts'
import { readFilled, readObject } from '#lib/read.ts'
import type { Shareholder } from '../records/shareholders.ts'

/** Someone who joined or left, waiting for what equity has to do about it. */
export type PeopleSyncEvent = Row<'sharewick_crewden_sync_events'>

export const nameIn = ({ payload }: PeopleSyncEvent): string =>
  readFilled(readObject(payload).employee_name) ?? 'Employee'

/** The person of an event, as the staff records and as the linked holding name them. */
export function knownAs(
  event: PeopleSyncEvent,
  shareholders: readonly Shareholder[],
): KnownPerson[] {
  const holder = shareholders.find(({ id }) => id === event.shareholder_id)
  return [
    { name: nameIn(event), email: readFilled(readObject(event.payload).email) },
    ...(holder ? [{ name: holder.name, email: holder.email, shareholderId: holder.id }] : []),
  ]
}

const inboxOf = (workspaceId: string | undefined, companyId: string | undefined) =>
  tableQuery({
    key: ['sharewick-crewden-sync', workspaceId ?? null, companyId ?? null],
    tables: ['sharewick_crewden_sync_events'],
    enabled: Boolean(workspaceId),
    read: async () => {
      let events = supabase
        .from('sharewick_crewden_sync_events')
        .select()
        .eq('workspace_id', workspaceId ?? '')
        .eq('status', 'pending')
      // Where a workspace has several companies, a joiner's is not known until someone links them.
      if (companyId) events = events.or(`company_id.eq.${companyId},company_id.is.null`)
      return (
        dataOf(await events.order('created_at', { ascending: false }).order('id').limit(100)) ?? []
      )
    },
  })

const liveTables = ['sharewick_crewden_sync_events'] as const

/** The open events of a workspace, newest first, in step with everyone who looks at them. */
export function useCrewdenSyncEvents(workspaceId: string | undefined, companyId?: string) {
  const inbox = inboxOf(workspaceId, companyId)
  const query = useQuery(inbox)
  useLiveRows(liveTables, 'workspace_id', workspaceId)
  return {
    events: query.data ?? [],
    loading: query.isLoading,
    refetch: query.refetch,
    query,
    updateStatus: (id: string, status: 'handled' | 'dismissed') =>
      write<void>({
        run: async () => {
          const resolved_at = new Date().toISOString()
          const resolved = supabase
            .from('sharewick_crewden_sync_events')
            .update({ status, resolved_at })
          dataOf(await resolved.eq('id', id).select('id').single())
        },
        changes: ['sharewick_crewden_sync_events'],
        expect: {
          key: inbox.queryKey,
          update: (events) =>
            (events as PeopleSyncEvent[] | undefined)?.filter((event) => event.id !== id),
        },
      }),
  }
}
