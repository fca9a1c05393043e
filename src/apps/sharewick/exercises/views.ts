import type { EquityView } from '../views.ts'
import { pendingExercises } from './exerciseRequests.ts'

export default [
  {
    at: 'grants/exercises',
    load: () => import('./ExercisesView.tsx'),
    pending: pendingExercises,
  },
  { at: 'grants/tax-estimates', load: () => import('./TaxEstimatesView.tsx') },
] satisfies EquityView[]
