import { ChartPie } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'sharewick',
  title: 'Sharewick',
  description: 'Cap table, grants, rounds and exits',
  route: '/sharewick',
  icon: ChartPie,
  color: 'var(--primary)',
  category: 'Finance',
  keywords: ['equity', 'company', 'shares', 'options', 'investors', 'employees', 'vesting', 'esop'],
  paths: ['learn/*', 'follow/:slug'],
  opens: {
    guest: 'The companies that they were invited to',
    viewer: 'Companies that give them a level',
    admin: 'Every company, with all that is in it',
  },
  load: () => import('./SharewickShell.tsx'),
  links: { sharewick_journal_postings: () => import('./expense/ExpensePostingLink.tsx') },
} satisfies SuiteApp
