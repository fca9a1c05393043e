import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { reputationScore } from '#lib/marketing/warmUp.ts'
import { type Judged, listHealth } from '../../audiences/listFigures.ts'
import { emailHealth } from '../../dashboard/emailHealth.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { useTotals } from '../parts/figureQueries.ts'

const readersOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-reader-counts', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('heraldo_reader_counts', { p_workspace_id: workspaceId ?? '' }))[0],
  })

const shapeOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-list-health', workspaceId ?? null],
    tables: ['heraldo_subscribers'],
    enabled: Boolean(workspaceId),
    read: async () =>
      (await callDatabase('heraldo_list_shape', {
        p_workspace_id: workspaceId ?? '',
      })) as unknown as Judged[],
  })

/** The three scores by which a workspace's mail is judged; null for what can't be judged yet. */
export function useScores() {
  const { workspaceId } = useMarketing()
  const totals = useTotals(30)
  const readers = useQuery(readersOf(workspaceId))
  const shape = useQuery(shapeOf(workspaceId))
  const { counts } = totals
  const isScored = shape.data?.some(({ engagement_score }) => Number(engagement_score) > 0)
  return {
    ...totals,
    readers: readers.data,
    mail: counts.sent && readers.data ? emailHealth({ counts, ...readers.data }) : undefined,
    list: isScored && shape.data ? (listHealth(shape.data)?.score ?? null) : null,
    reputation: reputationScore(counts),
  }
}
