import { ArrowLeftRight, Landmark, Scale, TrendingUp } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'profit-and-loss',
    label: 'Profit and Loss',
    description: 'What a month earned and spent, beside other months.',
    group: 'Statements',
    icon: TrendingUp,
    load: () => import('./ProfitAndLossReport.tsx'),
  },
  {
    key: 'balance-sheet',
    label: 'Balance Sheet',
    description: 'What the company has, owes, and keeps for its owners.',
    group: 'Statements',
    icon: Landmark,
    load: () => import('./BalanceSheetReport.tsx'),
  },
  {
    key: 'cash-flow',
    label: 'Cash Flow',
    description: 'Where the money came from and where it went.',
    group: 'Statements',
    icon: ArrowLeftRight,
    load: () => import('./CashFlowReport.tsx'),
  },
  {
    key: 'trial-balance',
    label: 'Trial Balance',
    description: 'What every account holds on a day; both sides are equal.',
    group: 'Statements',
    icon: Scale,
    load: () => import('./TrialBalanceReport.tsx'),
  },
] satisfies Report[]
