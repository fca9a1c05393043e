/*
 * Reads the time zone stored with the workspace. Pages that must wait for it use the query
 * `zoneOf`; others take `useZone`, which answers at once with UTC until the stored zone has
 * arrived.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useMarketing } from '../parts/useMarketing.ts'

export const zoneOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['workspace-zone', workspaceId ?? null],
    tables: ['workspaces'],
    enabled: Boolean(workspaceId),
    // A workspace is expected to exist, so a missing row is an error with `single`, unlike a
    // missing zone, which becomes UTC.
    read: async () =>
      dataOf(
        await supabase
          .from('workspaces')
          .select('timezone')
          .eq('id', workspaceId ?? '')
          .single(),
      )?.timezone ?? 'UTC',
  })

/** The zone whose days and months are everybody's in this workspace. */
export const useZone = (): string => useQuery(zoneOf(useMarketing().workspaceId)).data ?? 'UTC'
