import type { EquityView } from '../views.ts'

export default [{ at: 'grants/options', load: () => import('./Grants.tsx') }] satisfies EquityView[]
