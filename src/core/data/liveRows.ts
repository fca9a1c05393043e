import { useEffect } from 'react'
import { supabase, type TableName } from './client.ts'
import { refreshTables } from './queries.ts'

/**
 * Keeps what is on screen in step with other people's changes: every change of a row with this
 * value refreshes the queries that read its table. Changes that come together refresh once.
 */
export function useLiveRows(
  channel: string,
  tables: readonly TableName[],
  column: string,
  value: string | undefined,
) {
  const names = tables.join()
  useEffect(() => {
    if (!value) return
    const waiting = new Set<TableName>()
    let timer: ReturnType<typeof setTimeout> | undefined
    const live = supabase.channel(`${channel}${value}`)
    for (const table of names.split(',') as TableName[]) {
      live.on(
        'postgres_changes',
        { event: '*', schema: 'public', table, filter: `${column}=eq.${value}` },
        () => {
          waiting.add(table)
          timer ??= setTimeout(() => {
            timer = undefined
            void refreshTables([...waiting])
            waiting.clear()
          }, 150)
        },
      )
    }
    live.subscribe()
    return () => {
      clearTimeout(timer)
      void supabase.removeChannel(live)
    }
  }, [channel, names, column, value])
}
