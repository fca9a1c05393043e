import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'estimates', load: () => import('./EstimatesPage.tsx') },
] satisfies FinanceSection[]
