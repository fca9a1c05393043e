import { Building2, IdCard } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'company-profile',
    label: 'Company profile',
    group: 'company',
    icon: IdCard,
    description: 'Name, address, logo and what holds for the whole company.',
    keywords: ['logo', 'address', 'tax id', 'legal name', 'colour', 'time zone', 'basis'],
    load: () => import('./CompanyProfilePanel.tsx'),
  },
  {
    key: 'companies',
    label: 'Companies',
    group: 'company',
    icon: Building2,
    description: 'Whose books you keep here, and which of them is open.',
    keywords: ['switch', 'add', 'demo', 'delete', 'entity', 'subsidiary'],
    for: 'everyone',
    load: () => import('./CompaniesPanel.tsx'),
  },
] satisfies FinancePanel[]
