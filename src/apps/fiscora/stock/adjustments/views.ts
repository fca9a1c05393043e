import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'adjustments', ownsTitle: true, load: () => import('./AdjustmentsPage.tsx') },
] satisfies FinanceSection[]
