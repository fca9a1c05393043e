import { Coins } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'multi-currency',
    label: 'Multi-currency',
    group: 'accounting',
    icon: Coins,
    description: 'The currencies you trade in, and where exchange gains and losses are booked.',
    keywords: ['exchange rate', 'fx', 'foreign', 'revaluation', 'gain', 'loss'],
    load: () => import('./MultiCurrencyPanel.tsx'),
  },
] satisfies FinancePanel[]
