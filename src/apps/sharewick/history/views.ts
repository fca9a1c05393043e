import type { EquityView } from '../views.ts'

export default [
  { at: 'history/ledger', load: () => import('./Ledger.tsx') },
  { at: 'history/audit', load: () => import('./AuditTrail.tsx') },
  { at: 'history/reversibility', load: () => import('./Reversibility.tsx') },
] satisfies EquityView[]
