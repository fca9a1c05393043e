/*
 * Gathers the totals of 30 days, the count of readers and the shape of the list, and derives the
 * scores from them, each as soon as its own data is there.
 */
import { useQuery } from '@tanstack/react-query'
import { reputationScore } from '#lib/marketing/warmUp.ts'
import { listHealth } from '../../audiences/listFigures.ts'
import { emailHealth } from '../../dashboard/emailHealth.ts'
import { useMarketing } from '../../parts/useMarketing.ts'
import { listShapeOf, readerCountsOf } from '../../records/audiences.ts'
import { useTotals } from '../parts/figureQueries.ts'

/** The three scores by which a workspace's mail is judged; null for what can't be judged yet. */
export function useScores() {
  const { workspaceId } = useMarketing()
  const totals = useTotals(30)
  const readers = useQuery(readerCountsOf(workspaceId))
  const shape = useQuery(listShapeOf(workspaceId))
  // Mail health goes by settled mails, which people had time to read; reputation goes by
  // everything sent in the period.
  const { counts, settled } = totals
  const judged = shape.data && listHealth(shape.data)
  return {
    ...totals,
    readers: readers.data,
    mail:
      settled.sent && readers.data ? emailHealth({ counts: settled, ...readers.data }) : undefined,
    list: judged?.score ?? null,
    judged,
    reputation: reputationScore(counts),
  }
}
