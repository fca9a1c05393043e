import { Table2 } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'gridmere',
  title: 'Gridmere',
  description: 'Spreadsheets and tables of your workspace',
  route: '/gridmere',
  paths: ['*'],
  icon: Table2,
  color: '#059669',
  category: 'Productivity',
  keywords: ['spreadsheet', 'sheets', 'table', 'database', 'grid', 'formula', 'chart', 'csv'],
  opens: {
    viewer: 'Reads all spreadsheets',
    editor: 'Works on all spreadsheets',
  },
  load: () => import('./GridmereRoot.tsx'),
} satisfies SuiteApp
