import type { EquityView } from '../views.ts'

export default [
  { at: 'charts/ownership', load: () => import('./OwnershipCharts.tsx') },
] satisfies EquityView[]
