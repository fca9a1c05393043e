import { ChartNoAxesCombined, Gauge, Hourglass, Landmark, PiggyBank, Users } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'executive-summary',
    label: 'Executive Summary',
    description: 'Cash, profit and what is open, a month beside the last.',
    group: 'Management',
    icon: Gauge,
    load: () => import('./ExecutiveSummaryReport.tsx'),
  },
  {
    key: 'budget-variance',
    label: 'Budget Variance',
    description: 'Plan against reality, account by account.',
    group: 'Management',
    icon: PiggyBank,
    load: () => import('./BudgetVarianceReport.tsx'),
  },
  {
    key: 'contact-revenue',
    label: 'Income by Customer',
    description: 'Which customer earns us money, and which vendor costs it.',
    group: 'Management',
    icon: Users,
    load: () => import('./ContactRevenueReport.tsx'),
  },
  {
    key: 'aged-detail',
    label: 'Aged Detail',
    description: 'Every open invoice and bill, by whom and for how long.',
    group: 'Management',
    icon: Hourglass,
    load: () => import('./AgedDetailReport.tsx'),
  },
  {
    key: 'bank-summary',
    label: 'Bank Summary',
    description: 'What came and went on each bank account.',
    group: 'Management',
    icon: Landmark,
    load: () => import('./BankSummaryReport.tsx'),
  },
  {
    key: 'equity-movements',
    label: 'Equity Movements',
    description: "What changed the owners' share.",
    group: 'Management',
    icon: ChartNoAxesCombined,
    load: () => import('./EquityMovementsReport.tsx'),
  },
] satisfies Report[]
