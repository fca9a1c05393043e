import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'approvals',
    tabs: [
      { key: 'requests', label: 'Requests', load: () => import('./ApprovalRequestsPage.tsx') },
      { key: 'rules', label: 'Rules', load: () => import('./ApprovalRulesPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
