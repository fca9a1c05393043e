/*
 * Describes the Retrivo app to the suite as plain data: where it lives, how it looks, what it is
 * found by and how its content is loaded.
 */
import { ScanSearch } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'retrivo',
  title: 'Retrivo',
  description: 'Logos and colours of other companies, by their domain',
  route: '/retrivo',
  paths: ['*'],
  icon: ScanSearch,
  color: '#16a34a',
  category: 'Design',
  keywords: ['brand', 'logo', 'domain', 'company', 'colors', 'fetch'],
  opens: { viewer: 'Sees the brands that were fetched', editor: 'Fetches brands by their domain' },
  // The dynamic import leaves the content's code unloaded until load is called.
  load: () => import('./RetrivoContent.tsx'),
} satisfies SuiteApp
