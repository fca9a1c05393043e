import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'chart-of-accounts', load: () => import('./accounts/ChartOfAccounts.tsx') },
  { key: 'journal-entries', load: () => import('./journal/JournalEntries.tsx') },
  { key: 'period-locks', load: () => import('./periods/PeriodLocks.tsx') },
  { key: 'audit-trail', load: () => import('./audit/AuditTrailPage.tsx'), ownsTitle: true },
] satisfies FinanceSection[]
