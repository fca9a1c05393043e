import { Users } from 'lucide-react'
import type { SuiteApp } from '#core/apps/suiteApps.ts'

export default {
  id: 'crewden',
  title: 'Crewden',
  description: 'Everyone who works here, from first day to last payslip',
  route: '/crewden',
  paths: ['*'],
  icon: Users,
  color: '#db2777',
  category: 'People',
  keywords: ['hr', 'people', 'employee', 'staff', 'payroll', 'payslip', 'org chart', 'recruiting'],
  opens: {
    guest: 'Where they work: colleagues, their own papers and what they ask for',
    viewer: 'Looks up colleagues, finds their own papers and asks for what they need',
    admin: 'Looks after everyone’s records, and appoints HR',
  },
  load: () => import('./CrewdenShell.tsx'),
} satisfies SuiteApp
