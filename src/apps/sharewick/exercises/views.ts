import { countRows } from '../records/countRows.ts'
import type { EquityView } from '../views.ts'

export default [
  {
    at: 'grants/exercises',
    load: () => import('./ExercisesView.tsx'),
    pending: (company_id) =>
      countRows('sharewick_exercise_requests', { company_id, status: 'pending' }),
  },
  { at: 'grants/tax-estimates', load: () => import('./TaxEstimatesView.tsx') },
] satisfies EquityView[]
