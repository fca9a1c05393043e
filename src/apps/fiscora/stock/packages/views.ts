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
      {
        key: 'drop-shipments',
        label: 'Drop-shipments',
        load: () => import('../backorders/DropShipments.tsx'),
      },
    ],
  },
] satisfies FinanceSection[]
