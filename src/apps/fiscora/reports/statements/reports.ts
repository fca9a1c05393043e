import { Scale } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'trial-balance',
    label: 'Trial Balance',
    description: 'What every account holds on a day; both sides are equal.',
    group: 'Statements',
    icon: Scale,
    load: () => import('./TrialBalanceReport.tsx'),
  },
] satisfies Report[]
