import type { EquityView } from '../../views.ts'

export default [
  { at: 'modeling/calculator', load: () => import('./EquityCalculator.tsx') },
] satisfies EquityView[]
