import { Hash } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'numbering',
    label: 'Numbering',
    group: 'accounting',
    icon: Hash,
    description: 'How journal entries, invoices and other documents are numbered.',
    keywords: ['sequence', 'prefix', 'invoice number', 'reset', 'padding'],
    load: () => import('./numbering/NumberingPanel.tsx'),
  },
] satisfies FinancePanel[]
