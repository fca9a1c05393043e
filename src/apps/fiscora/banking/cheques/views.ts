import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'cheques', load: () => import('./ChequesPage.tsx') },
] satisfies FinanceSection[]
