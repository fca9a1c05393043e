import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'bill-payments', load: () => import('./PaymentRunsPage.tsx') },
] satisfies FinanceSection[]
