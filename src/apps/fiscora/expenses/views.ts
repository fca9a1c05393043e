import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'expenses', load: () => import('./ExpensesPage.tsx') },
] satisfies FinanceSection[]
