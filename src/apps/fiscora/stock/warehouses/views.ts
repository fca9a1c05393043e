import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'warehouses', load: () => import('./WarehousesPage.tsx') },
] satisfies FinanceSection[]
