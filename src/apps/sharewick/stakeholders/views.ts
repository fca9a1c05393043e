import type { EquityView } from '../views.ts'

export default [
  { at: 'stakeholders', load: () => import('./StakeholderList.tsx') },
] satisfies EquityView[]
