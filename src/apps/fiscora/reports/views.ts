import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'reports', load: () => import('./ReportsHub.tsx'), ownsTitle: true },
] satisfies FinanceSection[]
