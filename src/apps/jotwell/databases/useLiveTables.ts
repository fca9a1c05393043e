import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { queryClient, refreshTables } from '#core/data/queries.ts'
import { cellRows } from '#core/live/cellRows.ts'
import { followKeptList } from '#core/live/openLists.ts'
import { tableHead } from './tableRecords.ts'

/** Brings other people's changes into the tables on screen. */
export function useLiveTables(userId: string, databaseIds: readonly string[]): void {
  const ids = databaseIds.join()
  useEffect(() => {
    if (!ids) return
    const stops = ids
      .split(',')
      .flatMap((id) => [followKeptList(cellRows, userId, id), followHead(id)])
    return () => {
      for (const stop of stops) stop()
    }
  }, [userId, ids])
}

/** A table's columns and views. */
function followHead(databaseId: string): () => void {
  const wish = { schema: 'public', event: '*', filter: `database_id=eq.${databaseId}` } as const
  const live = supabase
    .channel(`inline-database-${databaseId}-${crypto.randomUUID()}`)
    .on('postgres_changes', { ...wish, table: 'database_properties' }, () => {
      void queryClient.invalidateQueries(tableHead(databaseId))
    })
    .on('postgres_changes', { ...wish, table: 'database_views' }, () => {
      void refreshTables(['database_views'])
    })
    .subscribe()
  return () => void supabase.removeChannel(live)
}
