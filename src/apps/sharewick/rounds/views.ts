import type { EquityView } from '../views.ts'

export default [{ at: 'rounds', load: () => import('./Rounds.tsx') }] satisfies EquityView[]
