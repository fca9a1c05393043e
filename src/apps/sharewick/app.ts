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
  paths: ['learn/*', 'follow/:slug'],
  load: () => import('./SharewickShell.tsx'),
} satisfies SuiteApp
