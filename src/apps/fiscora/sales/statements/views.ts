import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'customer-statements', load: () => import('./CustomerStatementsPage.tsx') },
] satisfies FinanceSection[]
