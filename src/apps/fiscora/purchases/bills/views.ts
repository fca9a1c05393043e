import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [{ key: 'bills', load: () => import('./BillsPage.tsx') }] satisfies FinanceSection[]
