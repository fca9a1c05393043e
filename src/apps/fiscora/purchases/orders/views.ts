import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'purchase-orders', load: () => import('./PurchaseOrdersPage.tsx') },
] satisfies FinanceSection[]
