import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  {
    key: 'time-tracking',
    needs: ['projects'],
    tabs: [
      { key: 'week', label: 'My week', load: () => import('./WeekPage.tsx') },
      { key: 'hours', label: 'All hours', load: () => import('./HoursPage.tsx') },
      { key: 'timesheets', label: 'Timesheets', load: () => import('./TimesheetsPage.tsx') },
    ],
  },
] satisfies FinanceSection[]
