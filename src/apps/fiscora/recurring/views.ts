import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'recurring-journals',
    tabs: [
      { key: 'schedules', label: 'Schedules', load: () => import('./RecurringJournals.tsx') },
      { key: 'templates', label: 'Templates', load: () => import('./JournalTemplates.tsx') },
    ],
  },
] satisfies FinanceSection[]
