/*
 * Describes the app to the suite: its title, route, search words and what each role may do. The
 * screens stay out of this module and are imported when load is called.
 */
import { Handshake } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'dealwright',
  title: 'Dealwright',
  description: 'Customers, deals and what comes next',
  route: '/dealwright',
  paths: ['*'],
  icon: Handshake,
  color: '#0d9488',
  category: 'Sales',
  keywords: ['crm', 'sales', 'deal', 'pipeline', 'customer', 'contact', 'company', 'lead'],
  hasSamples: true,
  opens: {
    viewer: 'Reads all deals and customers',
    editor: 'Works on all deals and customers',
    admin: 'Connects other systems',
  },
  load: () => import('./DealwrightApp.tsx'),
} satisfies SuiteApp
