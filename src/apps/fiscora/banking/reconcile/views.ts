import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'reconciliation',
    tabs: [
      { key: 'match', label: 'Reconcile', load: () => import('./ReconciliationWorkspace.tsx') },
      {
        key: 'reports',
        label: 'Sealed months',
        load: () => import('./ReconciliationReportsList.tsx'),
      },
    ],
  },
] satisfies FinanceSection[]
