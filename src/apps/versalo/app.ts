/*
 * Registers the app in the suite with its route, looks, search words and what each role may do.
 */
import { BookA } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'versalo',
  title: 'Versalo',
  description: 'Translates files, with a memory, terms and checks',
  route: '/versalo',
  paths: ['*'],
  icon: BookA,
  color: '#0891b2',
  category: 'Documents',
  keywords: [
    'translation',
    'translate',
    'localisation',
    'xliff',
    'memory',
    'glossary',
    'languages',
    'po',
  ],
  opens: {
    viewer: 'Reads projects, translations, the memory and terms',
    editor: 'Adds files, translates, reviews and exports them',
    admin: 'The same, and deletes what others said',
  },
  // The import runs only when `load` is called, so the app's screens aren't part of what is loaded
  // with this entry.
  load: () => import('./VersaloContent.tsx'),
} satisfies SuiteApp
