import type { EquityView } from '../views.ts'

export default [
  { at: 'board/dashboard', load: () => import('./BoardRegister.tsx') },
] satisfies EquityView[]
