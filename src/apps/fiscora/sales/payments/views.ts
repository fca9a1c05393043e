import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'payments', load: () => import('./PaymentsReceivedPage.tsx') },
] satisfies FinanceSection[]
