import { DoorOpen } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'portals',
    label: 'Portals',
    group: 'people',
    icon: DoorOpen,
    description: 'Customers and vendors read their own papers by a link.',
    keywords: ['portal', 'invite', 'customer access', 'vendor', 'accountant', 'link', 'statement'],
    load: () => import('./PortalsManagementPanel.tsx'),
  },
] satisfies FinancePanel[]
