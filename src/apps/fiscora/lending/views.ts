import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'loans',
    tabs: [
      { key: 'applications', label: 'Applications', load: () => import('./LoansPage.tsx') },
      { key: 'pipeline', label: 'Pipeline', load: () => import('./PipelinePage.tsx') },
    ],
  },
] satisfies FinanceSection[]
