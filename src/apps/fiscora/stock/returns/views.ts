import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'sales-returns', ownsTitle: true, load: () => import('./SalesReturnsPage.tsx') },
] satisfies FinanceSection[]
