/*
 * Describes the app to the suite, with its route, look and keywords, and leaves the app's own code
 * unloaded until `load` is called.
 */
import { ShieldCheck } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'wardel',
  title: 'Wardel',
  description: 'Looks after the system and everyone in it',
  route: '/wardel',
  paths: ['*'],
  icon: ShieldCheck,
  color: '#475569',
  category: 'Settings',
  keywords: ['admin', 'console', 'users', 'maintenance', 'audit', 'ai models', 'security'],
  launcherTab: 'superadmin',
  load: () => import('./WardelApp.tsx'),
} satisfies SuiteApp
