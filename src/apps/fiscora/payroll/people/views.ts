import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'employees',
    tabs: [
      { key: 'people', label: 'People', load: () => import('./PeoplePage.tsx') },
      { key: 'leave', label: 'Leave', load: () => import('../leave/LeavePage.tsx') },
      { key: 'leave-days', label: 'Leave days', load: () => import('../leave/LeaveDays.tsx') },
      { key: 'leave-types', label: 'Leave types', load: () => import('../leave/LeaveTypes.tsx') },
    ],
  },
] satisfies FinanceSection[]
