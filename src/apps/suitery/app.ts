/*
 * Describes Suitery to the suite as plain data, checked by satisfies against SuiteApp. The app
 * itself sits behind a dynamic import, so reading this entry does not pull in its screens.
 */
import { Building2 } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'suitery',
  title: 'Suitery',
  description: 'Your organization: people, teams and their goals',
  route: '/suitery',
  paths: ['*'],
  icon: Building2,
  color: '#4f46e5',
  category: 'Productivity',
  keywords: ['organization', 'goals', 'okr', 'teams', 'members', 'check-in', 'announcements'],
  opens: {
    viewer: 'Takes part in the organizations that they were invited to',
    editor: 'Sets up organizations',
    admin: 'Looks after every organization',
  },
  load: () => import('./SuiteryApp.tsx'),
} satisfies SuiteApp
