import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'projects',
    tabs: [
      { key: 'all', label: 'Projects', load: () => import('./ProjectsPage.tsx') },
      { key: 'budgets', label: 'Budget vs Actual', load: () => import('./BudgetVsActualPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
