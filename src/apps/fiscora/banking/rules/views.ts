import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'bank-rules',
    tabs: [
      { key: 'rules', label: 'Rules', load: () => import('./BankRulesPage.tsx') },
      { key: 'activity', label: 'Activity', load: () => import('./RecentRuleActivityCard.tsx') },
      { key: 'schedules', label: 'Schedules', load: () => import('./RuleSchedulesPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
