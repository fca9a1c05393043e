/*
 * Describes the app to the suite as plain data, and keeps its screens behind a dynamic import, so
 * that reading this entry doesn't load them too.
 */
import { Hexagon } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'emblaro',
  title: 'Emblaro',
  description: 'Logos, app icons and all that a website needs',
  route: '/emblaro',
  paths: ['*'],
  icon: Hexagon,
  color: '#e11d48',
  category: 'Design',
  keywords: ['logo', 'favicon', 'brand', 'icon', 'watermark', 'mockup', 'colors'],
  opens: {
    viewer: 'Sees the logos, and takes them along',
    editor: 'Draws logos, and chooses those of apps and brands',
  },
  load: () => import('./EmblaroContent.tsx'),
} satisfies SuiteApp
