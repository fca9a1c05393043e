import { Blocks } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'modules',
    label: 'Modules',
    group: 'workspace',
    icon: Blocks,
    description: 'What you see of the app in this company. Others choose for themselves.',
    keywords: ['features', 'enable', 'hide', 'sections', 'developer'],
    for: 'everyone',
    load: () => import('./ModulesPanel.tsx'),
  },
] satisfies FinancePanel[]
