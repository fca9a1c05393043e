/*
 * Describes the app to the suite as plain data, and fetches its content through a dynamic import
 * when load() is called.
 */
import { Shapes } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'glyphen',
  title: 'Glyphen',
  description: 'Fifty thousand icons, and those of your house',
  route: '/glyphen',
  paths: ['*'],
  icon: Shapes,
  color: '#a21caf',
  category: 'Design',
  keywords: ['icons', 'symbols', 'palette', 'brand', 'library'],
  load: () => import('./GlyphenContent.tsx'),
} satisfies SuiteApp
