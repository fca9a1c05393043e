/*
 * Describes the app to the suite: its name and looks, its route, the search words and what each
 * role may do.
 */
import { ScrollText } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'pactora',
  title: 'Pactora',
  description: 'Contracts, from the first draft to the last day',
  route: '/pactora',
  paths: ['*'],
  icon: ScrollText,
  color: '#1d4ed8',
  category: 'Legal',
  keywords: ['contract', 'agreement', 'clause', 'template', 'renewal', 'approval', 'nda', 'legal'],
  opens: {
    viewer: 'Reads and decides on the contracts that they are asked to approve',
    editor: 'Draws up, negotiates and sends all contracts',
    admin: 'Says who approves, and what is needed before anything is signed',
  },
  // The dynamic import keeps the app's content out of the first load until this is called.
  load: () => import('./PactoraContent.tsx'),
} satisfies SuiteApp
