import type { EquityView } from '../views.ts'

export default [
  { at: 'compliance/overview', load: () => import('./ComplianceOverview.tsx') },
  { at: 'compliance/issuance', load: () => import('./IssuanceLimitsView.tsx') },
] satisfies EquityView[]
