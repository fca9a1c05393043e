/*
 * Describes the app to the suite: where it lives, how it is listed and found, and what each role
 * is told it can do.
 */
import { Presentation } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'deckora',
  title: 'Deckora',
  description: 'Presentations that a team builds together',
  route: '/deckora',
  paths: ['*'],
  icon: Presentation,
  color: '#ea580c',
  category: 'Documents',
  keywords: ['presentation', 'slides', 'deck', 'powerpoint', 'pptx', 'pitch', 'talk'],
  opens: {
    viewer: 'Reads presentations, shows them and comments on slides',
    editor: 'Builds presentations and shares them by link',
  },
  // Imported on call, so that listing the app doesn't bring in its code.
  load: () => import('./DeckoraContent.tsx'),
} satisfies SuiteApp
