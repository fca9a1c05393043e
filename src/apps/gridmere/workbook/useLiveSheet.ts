import { useEffect } from 'react'
import { supabase } from '#core/data/client.ts'
import { queryClient } from '#core/data/queries.ts'
import { sheetTable, writer } from './sheetTable.ts'
import { sheetProperties, sheetRows } from './tabQueries.ts'

interface ToldChange {
  row_ids: string[] | null
  writer: string
}

/** Brings other people's changes into an open tab: each is told once, however many rows it touches. */
export function useLiveSheet(databaseIds: readonly string[]): void {
  const ids = databaseIds.join()
  useEffect(() => {
    if (!ids) return
    const stops = ids.split(',').map(listen)
    return () => {
      for (const stop of stops) stop()
    }
  }, [ids])
}

function listen(databaseId: string): () => void {
  const table = sheetTable(databaseId)
  const wish = { schema: 'public', filter: `database_id=eq.${databaseId}` }
  let isBack = false
  const live = supabase
    .channel(`gridmere-table-${databaseId}`)
    .on<ToldChange>(
      'postgres_changes',
      { ...wish, event: 'INSERT', table: 'sheet_changes' },
      ({ new: change }) => {
        if (change.writer !== writer) table.readAgain(change.row_ids)
      },
    )
    .on('postgres_changes', { ...wish, event: '*', table: 'database_properties' }, () => {
      void queryClient.invalidateQueries(sheetProperties(databaseId))
    })
    .subscribe((status) => {
      if (status !== 'SUBSCRIBED') return
      // What happened while the connection was lost was told to nobody.
      if (isBack) table.readAgain(null)
      isBack = true
    })
  return () => {
    void supabase.removeChannel(live)
    // Nobody tells of changes any more, so the next visit reads the tab again.
    void queryClient.invalidateQueries({ ...sheetRows(databaseId), refetchType: 'none' })
  }
}
