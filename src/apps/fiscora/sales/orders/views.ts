import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'sales-orders', load: () => import('./SalesOrdersPage.tsx') },
] satisfies FinanceSection[]
