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
  opens: {
    viewer: 'Reads customers, deals and figures',
    editor: 'Works on deals, and shapes stages and rules',
    admin: 'Connects other systems, and deletes pipelines',
  },
  hasSamples: true,
  load: () => import('./DealwrightApp.tsx'),
} satisfies SuiteApp
