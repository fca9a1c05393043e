import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  {
    key: 'stock',
    ownsTitle: true,
    tabs: [
      { key: 'levels', label: 'Levels', load: () => import('./StockLevelsPage.tsx') },
      { key: 'warehouses', label: 'By warehouse', load: () => import('./StockByWarehouse.tsx') },
      { key: 'movements', label: 'Movements', load: () => import('./StockMovements.tsx') },
      { key: 'landed-costs', label: 'Landed costs', load: () => import('./LandedCosts.tsx') },
    ],
  },
] satisfies FinanceSection[]
