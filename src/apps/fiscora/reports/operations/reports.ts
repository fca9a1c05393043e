import { Network, PackageX, Percent, Truck, Undo2 } from 'lucide-react'
import type { Report } from '../Report.ts'

export default [
  {
    key: 'commission-summary',
    label: 'Commissions',
    description: 'What salespeople earned, and what of it was paid.',
    group: 'Operations',
    icon: Percent,
    load: () => import('./CommissionSummaryReport.tsx'),
  },
  {
    key: 'return-reasons',
    label: 'Returns by Reason',
    description: 'Why goods come back, and how many go on the shelf again.',
    group: 'Operations',
    icon: Undo2,
    load: () => import('./ReturnReasonsReport.tsx'),
  },
  {
    key: 'shipping-cost',
    label: 'Shipping Cost',
    description: 'What it cost to send each order.',
    group: 'Operations',
    icon: Truck,
    load: () => import('./ShippingCostReport.tsx'),
  },
  {
    key: 'backorder-aging',
    label: 'Back-Order Aging',
    description: 'What customers still wait for, and since when.',
    group: 'Operations',
    icon: PackageX,
    load: () => import('./BackorderAgingReport.tsx'),
  },
  {
    key: 'sub-customers',
    label: 'Parent Customers',
    description: 'Every invoice of a customer and those below it, drafts and void ones too.',
    group: 'Operations',
    icon: Network,
    load: () => import('./SubCustomerRollupReport.tsx'),
  },
] satisfies Report[]
