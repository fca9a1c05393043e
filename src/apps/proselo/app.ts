import { SpellCheck } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'proselo',
  title: 'Proselo',
  description: 'Grammar, spelling and style, checked and mended',
  route: '/proselo',
  paths: ['*'],
  icon: SpellCheck,
  color: '#0d9488',
  category: 'Documents',
  keywords: ['grammar', 'spelling', 'proofread', 'writing', 'style', 'punctuation', 'checker'],
  load: () => import('./ProseloApp.tsx'),
} satisfies SuiteApp
