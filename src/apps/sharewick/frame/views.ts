import type { EquityView } from '../views.ts'

export default [
  { at: 'company/profile', load: () => import('./company/CompanyProfile.tsx') },
] satisfies EquityView[]
