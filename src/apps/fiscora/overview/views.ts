import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'dashboard', load: () => import('./CompanyOverview.tsx'), ownsTitle: true },
] satisfies FinanceSection[]
