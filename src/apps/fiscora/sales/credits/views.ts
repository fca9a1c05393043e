import type { FinanceSection } from '../../frame/FinanceSection.ts'

export default [
  { key: 'credit-notes', load: () => import('./CreditNotesPage.tsx') },
  { key: 'retainers', load: () => import('./RetainersPage.tsx') },
] satisfies FinanceSection[]
