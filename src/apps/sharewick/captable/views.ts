import type { EquityView } from '../views.ts'

export default [
  { at: 'cap_table', load: () => import('./CapTable.tsx') },
  { at: 'charts/ownership', load: () => import('./OwnershipCharts.tsx') },
] satisfies EquityView[]
