import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'packages',
    ownsTitle: true,
    tabs: [
      { key: 'packages', label: 'Packages', load: () => import('./PackagesPage.tsx') },
      { key: 'shipments', label: 'Shipments', load: () => import('./ShipmentsPage.tsx') },
      {
        key: 'back-orders',
        label: 'Back-orders',
        load: () => import('../backorders/Backorders.tsx'),
      },
    ],
  },
] satisfies FinanceSection[]
