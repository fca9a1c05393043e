import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { supabase } from '#core/data/client.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'

const none: ReadonlySet<string> = new Set()

const commentedCells = (databaseId: string | undefined) =>
  tableQuery<ReadonlySet<string>>({
    key: ['gridmere-commented-cells', databaseId ?? null],
    tables: ['gridmere_cell_comments'],
    enabled: Boolean(databaseId),
    read: async (signal) => {
      const found = await readAll<{ row_id: string; property_id: string }>((from, to) =>
        supabase
          .from('gridmere_cell_comments')
          .select('id, row_id, property_id')
          .eq('database_id', databaseId!)
          .is('resolved_at', null)
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ).catch((error) => {
        // Another change of them was told before the answer came.
        if (!signal.aborted) console.error('Failed to fetch comment cells:', error)
        throw error
      })
      return new Set(found.map(({ row_id, property_id }) => `${row_id}:${property_id}`))
    },
  })

/** The cells with comments that nobody has resolved. */
export function useCommentedCells(databaseId: string | undefined) {
  const query = useQuery({ ...commentedCells(databaseId), structuralSharing: false })
  useLiveRows(['gridmere_cell_comments'], 'database_id', databaseId)
  const cells = query.data ?? none
  const { refetch } = query
  const hasComment = useCallback(
    (rowId: string, propertyId: string) => cells.has(`${rowId}:${propertyId}`),
    [cells],
  )
  return useMemo(
    () => ({ cells, hasComment, isLoading: query.isLoading, refresh: refetch }),
    [cells, hasComment, query.isLoading, refetch],
  )
}
