import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'transfers', ownsTitle: true, load: () => import('./TransfersPage.tsx') },
] satisfies FinanceSection[]
