import { ArrowRightLeft } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'migration',
    label: 'Move your books',
    group: 'data',
    icon: ArrowRightLeft,
    description:
      'Take over accounts, customers, invoices and balances from another program’s export files.',
    keywords: [
      'import',
      'migration',
      'switch',
      'opening balances',
      'trial balance',
      'csv',
      'excel',
    ],
    for: 'accounting.post',
    load: () => import('./MigrationHubPanel.tsx'),
  },
] satisfies FinancePanel[]
