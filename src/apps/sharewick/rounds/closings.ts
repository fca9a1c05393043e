import { defineRecords } from '#core/data/records.ts'
import type { RoundCloseRequest } from '#lib/equity/roundClose.ts'

/** What was entered to close rounds that waited, or still wait, for approval; the newest first. */
const closingRecords = defineRecords({
  table: 'sharewick_round_closings',
  key: 'sharewick-round-closings',
  scope: 'company_id',
  order: [['created_at', 'desc']],
})

/** The last request to close a round. Only the server writes it, in the form in which it was sent. */
export function useLastClosing(companyId: string, roundId: string) {
  const { rows, query } = closingRecords.useList(companyId)
  const closing = rows.find(({ round_id }) => round_id === roundId)
  return { last: closing?.request as unknown as RoundCloseRequest | undefined, query }
}
