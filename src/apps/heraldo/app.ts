/*
 * Describes the app to the suite as plain data: names, route, icon, search words and a text per
 * role. The shell is imported only when load is called.
 */
import { Megaphone } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'heraldo',
  title: 'Heraldo',
  description: 'Newsletters, and who reads them',
  route: '/heraldo',
  paths: ['*'],
  icon: Megaphone,
  color: '#e11d48',
  category: 'Marketing',
  keywords: ['newsletter', 'email', 'marketing', 'campaign', 'subscriber', 'audience'],
  opens: {
    viewer: 'Reads newsletters, and who gets them',
    editor: 'Writes and sends newsletters',
  },
  load: () => import('./HeraldoShell.tsx'),
} satisfies SuiteApp
