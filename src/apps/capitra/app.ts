/*
 * Describes the app to the suite: where it lives, how people find it, what each role may do in it.
 * `satisfies` checks the entry without widening its type.
 */
import { Rocket } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'capitra',
  title: 'Capitra',
  description: 'A financing round, from the first name to the last wire',
  route: '/capitra',
  paths: ['*'],
  icon: Rocket,
  color: '#059669',
  category: 'Finance',
  keywords: [
    'fundraising',
    'investor',
    'round',
    'raise',
    'seed',
    'series a',
    'term sheet',
    'pitch',
  ],
  hasSamples: true,
  opens: {
    viewer: 'Reads the round and its investors',
    editor: 'Works on the round and with all investors',
    admin: 'Decides how letters go out and who is told',
  },
  // The content is imported only when `load` is called.
  load: () => import('./CapitraContent.tsx'),
} satisfies SuiteApp
