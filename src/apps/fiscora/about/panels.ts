import { Info } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'about',
    label: 'About',
    group: 'data',
    icon: Info,
    description: 'The version that runs, keyboard shortcuts and what is new.',
    keywords: ['version', 'update', 'shortcuts', 'keyboard', 'changes', 'status'],
    for: 'everyone',
    load: () => import('./AboutPanel.tsx'),
  },
] satisfies FinancePanel[]
