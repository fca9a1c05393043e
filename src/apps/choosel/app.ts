import { LayoutGrid } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'choosel',
  title: 'Choosel',
  description: 'How your apps are shown and arranged',
  route: '/choosel',
  paths: ['*'],
  icon: LayoutGrid,
  color: '#4f46e5',
  category: 'Settings',
  keywords: ['launcher', 'switcher', 'preferences', 'favorites', 'folders', 'shortcuts', 'sync'],
  load: () => import('./ChooselApp.tsx'),
} satisfies SuiteApp
