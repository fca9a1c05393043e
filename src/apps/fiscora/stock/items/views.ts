import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'items', ownsTitle: true, load: () => import('./ItemsPage.tsx') },
] satisfies FinanceSection[]
