import type { FinanceSection } from '../frame/FinanceSection.ts'

export default [
  { key: 'budgets', ownsTitle: true, load: () => import('./Budgets.tsx') },
] satisfies FinanceSection[]
