import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'payment-reminders', load: () => import('./PaymentRemindersPage.tsx') },
] satisfies FinanceSection[]
