import { NotebookPen } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'jotwell',
  title: 'Jotwell',
  description: 'Notes and pages of your workspace',
  route: '/jotwell',
  paths: ['*'],
  aliases: { '/page/:pageId': '/:pageId' },
  icon: NotebookPen,
  color: '#d97706',
  category: 'Productivity',
  keywords: ['notes', 'pages', 'wiki', 'documents', 'knowledge', 'markdown'],
  opens: {
    viewer: 'Reads all notes',
    editor: 'Writes in all notes',
  },
  load: () => import('./JotwellApp.tsx'),
} satisfies SuiteApp
