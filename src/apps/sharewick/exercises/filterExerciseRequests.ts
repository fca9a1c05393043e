import type { Day } from '#lib/day.ts'
import { matchesSearch } from '#lib/text.ts'
import type { OptionGrant } from '../records/grants.ts'
import type { ExerciseRequest } from './exerciseRequests.ts'

export interface ExerciseFilters {
  tab: 'pending' | 'all'
  /** A status, or "all". */
  statusFilter: string
  /** A grant's id, or "all". */
  grantFilter: string
  dateFrom: Day | null
  dateTo: Day | null
  search: string
}

export const noFilters: Omit<ExerciseFilters, 'tab'> = {
  statusFilter: 'all',
  grantFilter: 'all',
  dateFrom: null,
  dateTo: null,
  search: '',
}

type SearchedGrant = Pick<OptionGrant, 'recipient_name' | 'recipient_email'>

export function filterExerciseRequests<
  Request extends Pick<
    ExerciseRequest,
    'status' | 'grant_id' | 'exercise_date' | 'requested_by_email' | 'payment_method'
  >,
>(
  requests: readonly Request[],
  { tab, statusFilter, grantFilter, dateFrom, dateTo, search }: ExerciseFilters,
  grants: ReadonlyMap<string, SearchedGrant>,
): Request[] {
  return requests.filter((request) => {
    // The day that the list shows: a wish may have been noted later.
    const day = request.exercise_date
    const grant = grants.get(request.grant_id)
    const texts = [
      grant?.recipient_name,
      grant?.recipient_email,
      request.requested_by_email,
      request.grant_id.slice(0, 8),
      request.payment_method,
    ]
    return (
      (tab === 'all' || request.status === 'pending') &&
      (statusFilter === 'all' || request.status === statusFilter) &&
      (grantFilter === 'all' || request.grant_id === grantFilter) &&
      (!dateFrom || day >= dateFrom) &&
      (!dateTo || day <= dateTo) &&
      matchesSearch(search, texts)
    )
  })
}
