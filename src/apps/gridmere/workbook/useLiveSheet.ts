import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { cellRows } from '#core/live/cellRows.ts'
import { followKeptList } from '#core/live/openLists.ts'
import { sheetProperties } from './tabQueries.ts'

/** Brings other people's changes into an open tab, and into those that it reads from. */
export function useLiveSheet(userId: string, databaseIds: readonly string[]): void {
  const ids = databaseIds.join()
  useEffect(() => {
    if (!ids) return
    const stops = ids
      .split(',')
      .flatMap((id) => [followKeptList(cellRows, userId, id), followColumns(id)])
    return () => {
      for (const stop of stops) stop()
    }
  }, [userId, ids])
}

function followColumns(databaseId: string): () => void {
  const wish = { schema: 'public', filter: `database_id=eq.${databaseId}` }
  const refresh = () => void queryClient.invalidateQueries(sheetProperties(databaseId))
  let isBack = false
  const live = supabase
    .channel(`gridmere-columns-${databaseId}-${crypto.randomUUID()}`)
    .on('postgres_changes', { ...wish, event: '*', table: 'database_properties' }, refresh)
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      // What happened while the connection was lost was told to nobody.
      if (isBack) refresh()
      isBack = true
    })
  return () => void supabase.removeChannel(live)
}
