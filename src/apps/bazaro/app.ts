/*
 * Describes the app to the suite, with its route, search words and a late import. The alias serves
 * the Manage button of the marketplace, which goes to '/manage-addins'.
 */
import { Store } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'bazaro',
  title: 'Bazaro',
  description: 'What else the suite can do, and your own choice of it',
  route: '/bazaro',
  paths: ['*'],
  aliases: { '/manage-addins': '/manage' },
  icon: Store,
  color: '#c2410c',
  category: 'Settings',
  keywords: ['marketplace', 'add-ins', 'apps', 'templates', 'integrations', 'sidebar'],
  load: () => import('./BazaroApp.tsx'),
} satisfies SuiteApp
