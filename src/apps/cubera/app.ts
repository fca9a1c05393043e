import { Blocks } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'cubera',
  title: 'Cubera',
  description: 'Which blocks your editors offer, and how',
  route: '/cubera',
  paths: ['*'],
  icon: Blocks,
  color: '#7c3aed',
  category: 'Settings',
  keywords: ['blocks', 'editor', 'slash menu', 'shortcuts', 'presets', 'favorites'],
  load: () => import('./CuberaApp.tsx'),
} satisfies SuiteApp
