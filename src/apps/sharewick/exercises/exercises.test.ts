import { expect, it } from 'vitest'
import {
  type ExerciseFilters,
  filterExerciseRequests,
  noFilters,
} from './filterExerciseRequests.ts'

const request = (grant_id: string, status: string, exercise_date: string, payment = 'cash') => ({
  grant_id,
  status,
  exercise_date,
  payment_method: payment,
  requested_by_email: null,
})
const requests = [
  request('5f0c9a1e-ada', 'pending', '2027-03-31', 'bank_transfer'),
  request('5f0c9a1e-ada', 'approved', '2027-04-01'),
  request('b7d2-gone', 'declined', '2027-04-02'),
]
const grants = new Map([
  ['5f0c9a1e-ada', { recipient_name: 'Ada Byron', recipient_email: 'ada@example.com' }],
])

it.each<[string, Partial<ExerciseFilters>, number[]]>([
  ['everything', {}, [0, 1, 2]],
  ['what waits', { tab: 'pending' }, [0]],
  ['nothing that both waits and is approved', { tab: 'pending', statusFilter: 'approved' }, []],
  ['both ends of a span of days', { dateFrom: '2027-03-31', dateTo: '2027-04-01' }, [0, 1]],
  ['up to a day', { dateTo: '2027-03-31' }, [0]],
  ['a grant by the start of its id', { search: ' 5F0C9A1E ' }, [0, 1]],
  ['a payment', { search: 'bank' }, [0]],
  ['a request whose grant is gone', { grantFilter: 'b7d2-gone' }, [2]],
])('finds %s', (_, filters, expected) => {
  const found = filterExerciseRequests(requests, { ...noFilters, tab: 'all', ...filters }, grants)
  expect(found.map((row) => requests.indexOf(row))).toEqual(expected)
})
