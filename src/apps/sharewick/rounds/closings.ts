import { useQuery } from '@tanstack/react-query'
import { defineRecords } from '#core/data/records.ts'
import type { RoundClosing } from '#lib/equity/roundApproval.ts'

/** What was entered to close rounds that waited, or still wait, for approval; the newest first. */
const closingRecords = defineRecords({
  table: 'sharewick_round_closings',
  key: 'sharewick-round-closings',
  scope: 'company_id',
  order: [['created_at', 'desc']],
})

/** The last request to close a round. Only the server writes it, in the form in which it was sent. */
export function useLastClosing(companyId: string, roundId: string) {
  // Read anew each time, since a form starts from it and won't follow a later answer.
  const query = useQuery({ ...closingRecords.list(companyId), gcTime: 0 })
  const closing = query.data?.find(({ round_id }) => round_id === roundId)
  return { last: closing as unknown as RoundClosing | undefined, query }
}
