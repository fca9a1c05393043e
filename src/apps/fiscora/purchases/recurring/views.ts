import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'recurring-bills', load: () => import('./RecurringBillsPage.tsx') },
] satisfies FinanceSection[]
