import type { EquityView } from '../views.ts'

export default [
  { at: 'company/profile', load: () => import('./company/CompanyDetails.tsx') },
] satisfies EquityView[]
