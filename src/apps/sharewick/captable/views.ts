import type { EquityView } from '../views.ts'

export default [{ at: 'cap_table', load: () => import('./CapTable.tsx') }] satisfies EquityView[]
