import { Building2 } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'companies',
    label: 'Companies',
    group: 'company',
    icon: Building2,
    description: 'Whose books you keep here, and which of them is open.',
    keywords: ['switch', 'add', 'delete', 'entity', 'subsidiary'],
    for: 'everyone',
    load: () => import('./CompaniesPanel.tsx'),
  },
] satisfies FinancePanel[]
