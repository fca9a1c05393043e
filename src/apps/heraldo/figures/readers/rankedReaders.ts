/*
 * Reads one page of ranked readers through a database function and keeps it in the query cache.
 * The ranking, group, search and page are both part of the cache key and arguments of the call, so
 * changing one of them reads anew.
 */
import { useQuery } from '@tanstack/react-query'
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { useMarketing } from '../../parts/useMarketing.ts'

export type RankedReader = Row<'heraldo_reader_figures'> &
  Pick<Row<'heraldo_subscribers'>, 'email' | 'first_name' | 'last_name'>

export interface Ranking {
  by: 'score' | 'risk' | 'frequency'
  /** A grade, a segment or a level of risk. */
  group?: string
  search: string
  /**
   * Counted from zero: page 2 starts at row 200.
   */
  page: number
}

export const rankedPerPage = 100

/** A page of the readers who are foremost in something. */
export function useRankedReaders({ by, group, search, page }: Ranking) {
  const { workspaceId } = useMarketing()
  return useQuery({
    ...tableQuery({
      key: ['heraldo-ranked-readers', workspaceId ?? null, by, group ?? null, search, page],
      tables: ['heraldo_audience_figures', 'heraldo_subscribers'],
      enabled: Boolean(workspaceId),
      // Runs only once there is a workspace, as `enabled` holds it back until then.
      read: async () => {
        const found = await callDatabase('heraldo_rank_readers', {
          p_workspace_id: workspaceId ?? '',
          p_by: by,
          p_group: group,
          p_search: search,
          p_from: page * rankedPerPage,
          p_most: rankedPerPage,
        })
        // The total is read from the first row, so an empty answer reports 0.
        return {
          readers: found.map(({ reader }) => reader as unknown as RankedReader),
          total: found[0]?.total ?? 0,
        }
      },
    }),
    // Keeps the former rows on show while another page, group or search loads.
    placeholderData: (before) => before,
  })
}
