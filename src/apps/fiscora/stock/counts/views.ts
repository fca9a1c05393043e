import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'stock-counts', ownsTitle: true, load: () => import('./StocktakesPage.tsx') },
] satisfies FinanceSection[]
