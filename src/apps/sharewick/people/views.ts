import type { EquityView } from '../views.ts'

export default [
  { at: 'integrations/crewden', load: () => import('./CrewdenSyncView.tsx') },
] satisfies EquityView[]
