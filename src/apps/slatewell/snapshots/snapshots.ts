/*
 * Lists the kept states of one board and offers the actions on them: save, delete and restore. The
 * list is a query cached under the board's id, and the actions go through `write` together with
 * the names of the tables they touch. Saving sends the content that the caller hands over, while
 * restoring sends only an id and leaves the work to a database function.
 */
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { ConnectorView } from '../records/connectors.ts'
import { toConnectorRow } from '../records/connectors.ts'
import type { BoardElement } from '../records/elements.ts'

const changes = ['slatewell_snapshots'] as const

/**
 * Newest first; the id settles the order of rows with the same time, so the list doesn't shuffle
 * between reads. Past the newest 200, older ones aren't listed.
 */
const snapshotsOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-snapshots', boardId],
    tables: [...changes],
    // Without what they hold: each may be some megabytes.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('slatewell_snapshots')
          .select('id, name, description, created_by, created_at')
          .eq('board_id', boardId)
          .order('created_at', { ascending: false })
          .order('id')
          .limit(200)
          .abortSignal(signal),
      ) ?? [],
  })

interface SnapshotContent {
  name: string
  description?: string
  elements: readonly BoardElement[]
  connectors?: readonly ConnectorView[]
}

/** States of a board that were kept. */
export function useBoardSnapshots(boardId: string) {
  const query = useQuery(snapshotsOf(boardId))
  return {
    query,
    snapshots: query.data ?? [],
    createSnapshot: ({ name, description, elements, connectors = [] }: SnapshotContent) =>
      write({
        run: async () => {
          // The times of an element are dropped and so are no part of the kept state. Connectors
          // come as views and are turned into rows first.
          const snapshot_data = {
            elements: elements.map(({ created_at: _, updated_at: __, ...element }) => element),
            connectors: connectors.map(toConnectorRow),
          }
          return dataOf(
            await supabase
              .from('slatewell_snapshots')
              .insert({
                board_id: boardId,
                name,
                description: description?.trim() || null,
                snapshot_data: snapshot_data as never,
              })
              .select('id')
              .single(),
          )
        },
        changes,
        success: 'Snapshot saved',
        failure: 'The snapshot wasn’t saved',
      }),
    deleteSnapshot: (id: string) =>
      write({
        run: async () => {
          const gone = dataOf(
            await supabase.from('slatewell_snapshots').delete().eq('id', id).select('id'),
          )
          // A delete that matches no row is no error for the database. Only the empty list of
          // returned ids shows it, and throwing makes it a failure.
          if (!gone?.length) throw new BackendError('refused', 'You may not delete this snapshot.')
        },
        changes,
        failure: 'The snapshot wasn’t deleted',
      }),
    restoreSnapshot: (id: string) =>
      write({
        // The board's own rows change as well, so their tables are named beside the snapshots.
        run: () => callDatabase('slatewell_restore', { p_snapshot_id: id }),
        changes: [...changes, 'slatewell_elements', 'slatewell_connectors'],
        success: 'The board is as it was. What stood there until now is kept as a snapshot.',
        failure: 'The snapshot wasn’t restored',
      }),
  }
}
