import { Briefcase } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'business-profile',
    label: 'Business profile',
    group: 'company',
    icon: Briefcase,
    description: 'How the company works, and which parts of the app that calls for.',
    keywords: ['onboarding', 'inventory', 'payroll', 'team size', 'kind of business'],
    load: () => import('./BusinessProfilePanel.tsx'),
  },
] satisfies FinancePanel[]
