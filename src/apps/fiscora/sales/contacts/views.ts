import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'customers', load: () => import('./CustomersPage.tsx') },
  { key: 'vendors', load: () => import('./VendorsPage.tsx') },
] satisfies FinanceSection[]
