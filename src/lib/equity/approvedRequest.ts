import { type Day, daysBetween } from '#lib/day.ts'
import { toNumber } from '#lib/number.ts'
import type { EquityTransaction } from './records.ts'

interface ExerciseAsked {
  grant_id: string
  shares: number
  status: string
  exercise_date?: Day
}

/** The request that an exercise in the ledger was approved by. Where it is tomorrow already, the days differ by one. */
export function approvedRequest<Request extends ExerciseAsked>(
  entry: Pick<EquityTransaction, 'transaction_type' | 'instrument_id' | 'shares' | 'created_at'>,
  requests: readonly Request[],
): Request | undefined {
  if (entry.transaction_type !== 'exercise') return undefined
  const apart = ({ exercise_date: day }: Request) =>
    day ? Math.abs(daysBetween(day, entry.created_at.slice(0, 10))) : Infinity
  return requests
    .filter(({ status, grant_id }) => status === 'approved' && grant_id === entry.instrument_id)
    .filter((request) => request.shares === toNumber(entry.shares) && apart(request) <= 1)
    .sort((a, b) => apart(a) - apart(b))[0]
}
