import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'invoices', load: () => import('./InvoicesPage.tsx') },
] satisfies FinanceSection[]
