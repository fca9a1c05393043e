/*
 * Describes the app to the suite as one plain object: its route, search words, what each role may
 * do, and how to load its content.
 */
import { Wallet } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'purselo',
  title: 'Purselo',
  description: 'A fund’s deals, from the first call to the exit',
  route: '/purselo',
  paths: ['*'],
  icon: Wallet,
  color: '#4338ca',
  category: 'Finance',
  keywords: [
    'deal flow',
    'venture',
    'fund',
    'investment',
    'portfolio',
    'limited partner',
    'due diligence',
    'committee',
  ],
  opens: {
    viewer: 'Reads the fund’s deals, companies and holdings',
    editor: 'Works on all deals, decides, and follows the portfolio',
    admin: 'Works on all deals, decides, and follows the portfolio',
  },
  // The import runs only when `load` is called, so the content can stay in a chunk of its own.
  load: () => import('./PurseloContent.tsx'),
} satisfies SuiteApp
