/*
 * Describes the app to the suite: where it lives, how it looks, what it is found by and what each
 * role may do in it. The content is imported only when `load` is called.
 */
import { Scale } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'juriva',
  title: 'Juriva',
  description: 'Matters with their papers, hours and deadlines',
  route: '/juriva',
  paths: ['*'],
  icon: Scale,
  color: '#b91c1c',
  category: 'Legal',
  keywords: ['law', 'lawyer', 'matter', 'case', 'court', 'deadline', 'brief', 'conflict', 'legal'],
  opens: {
    viewer: 'Looks through templates, and sees nothing of the matters',
    editor: 'Works on all matters: papers, deadlines, hours and messages',
    admin: 'The same, and says how the practice numbers and reminds',
  },
  load: () => import('./JurivaContent.tsx'),
} satisfies SuiteApp
