import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'commissions',
    tabs: [
      { key: 'earned', label: 'Earned', load: () => import('./CommissionEntries.tsx') },
      { key: 'people', label: 'Salespeople', load: () => import('./Salespeople.tsx') },
      { key: 'plans', label: 'Plans', load: () => import('./CommissionPlans.tsx') },
    ],
  },
] satisfies FinanceSection[]
