import { Database } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'data',
    label: 'Data',
    group: 'data',
    icon: Database,
    description: 'Imports, backups, how long records are kept, and personal data.',
    keywords: ['backup', 'retention', 'gdpr', 'import', 'export', 'purge', 'privacy'],
    load: () => import('./DataPanel.tsx'),
  },
] satisfies FinancePanel[]
