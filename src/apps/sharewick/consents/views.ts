import type { EquityView } from '../views.ts'

export default [
  { at: 'board/consents', load: () => import('./BoardConsentsView.tsx') },
] satisfies EquityView[]
