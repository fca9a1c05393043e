import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'recurring-invoices', load: () => import('./RecurringInvoicesPage.tsx') },
] satisfies FinanceSection[]
