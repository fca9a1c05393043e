import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'reimbursements', load: () => import('./ReimbursementsPage.tsx') },
] satisfies FinanceSection[]
