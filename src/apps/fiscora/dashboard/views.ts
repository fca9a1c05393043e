import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'dashboard', load: () => import('./Dashboard.tsx'), ownsTitle: true },
] satisfies FinanceSection[]
