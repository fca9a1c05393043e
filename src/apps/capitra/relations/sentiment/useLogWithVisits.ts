/*
 * Adds data room visits to an investor's activities by giving them the same shape, so that readers
 * of the log need no second source. The function it returns changes only with its inputs and can
 * stand in the dependencies of a memo.
 */
import { useMemo } from 'react'
import { dayOf } from '#lib/day.ts'
import type { FundraiseActivity } from '#lib/fundraising/records.ts'
import { useRoom } from '../../dataRoom/room.ts'
import { useFundraiseState } from '../../records/fundraise.ts'

/** What happened with an investor, and which documents they opened in the data room. The newest first. */
export function useLogWithVisits(): (investorId: string) => readonly FundraiseActivity[] {
  const { activitiesOf } = useFundraiseState()
  const { documents, visits } = useRoom()
  return useMemo(() => {
    const names = new Map(documents.map(({ id, name }) => [id, name]))
    const opened = Map.groupBy(
      visits.map(({ id, docId, investorId, action, timestamp }): FundraiseActivity => {
        // A visit may name a document that is not in the list.
        const name = names.get(docId) ?? 'a document'
        return {
          id,
          investorId,
          type: 'document_viewed',
          title: action === 'downloaded' ? `Saved ${name}` : `Opened ${name}`,
          date: dayOf(new Date(timestamp)),
        }
      }),
      ({ investorId }) => investorId,
    )
    return (investorId) => {
      const own = opened.get(investorId)
      if (!own) return activitiesOf(investorId)
      // Copied before sorting, so the array from activitiesOf keeps its order.
      return [...activitiesOf(investorId), ...own].sort((a, b) => (a.date < b.date ? 1 : -1))
    }
  }, [activitiesOf, documents, visits])
}
