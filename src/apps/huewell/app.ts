import { SwatchBook } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'huewell',
  title: 'Huewell',
  description: 'How the suite looks: colours, type and shapes',
  route: '/huewell',
  paths: ['*'],
  icon: SwatchBook,
  color: '#7c3aed',
  category: 'Design',
  keywords: ['theme', 'skin', 'appearance', 'colors', 'font', 'look', 'dark mode'],
  load: () => import('./HuewellContent.tsx'),
} satisfies SuiteApp
